#!/bin/bash
# The first program of the machine that run.sh starts. /mnt is the share, of Samba (KIND=smb) or of an NFS server, with
# its ordinary options; /media is the same share as a second computer has it, over a network cable of its own.
export PATH=/usr/sbin:/usr/bin:/sbin:/bin LANG=C.UTF-8 QT_QPA_PLATFORM=offscreen
mount -t proc proc /proc
mount -t sysfs sys /sys
mount -t hostfs results /opt -o "$RESULTS"
exec >/opt/log 2>&1
for folder in /run /srv /var/log /dev/shm; do
    mkdir -p "$folder"
    mount -t tmpfs new "$folder"
done
mkdir -m 700 /run/home /run/tmp
export HOME=/run/home XDG_RUNTIME_DIR=/run/home TMPDIR=/run/tmp

ip link set lo up
modprobe veth
ip netns add second
ip link add server type veth peer name client netns second
ip addr add 192.168.77.1/24 dev server
ip link set server up
ip -n second addr add 192.168.77.2/24 dev client
ip -n second link set client up

start_smb() {
    mkdir -p /run/samba/ncalrpc /var/log/samba
    cat >/run/samba/smb.conf <<F
[global]
    map to guest = Bad User
    guest account = root
    disable netbios = yes
    load printers = no
    private dir = /run/samba
    lock directory = /run/samba
    state directory = /run/samba
    cache directory = /run/samba
    pid directory = /run/samba
    ncalrpc dir = /run/samba/ncalrpc
[office]
    path = /srv
    read only = no
    guest ok = yes
F
    smbd -D -s /run/samba/smb.conf
}
mount_smb() {
    mount -t cifs "//$1/office" "$2" -o guest,nosharesock
}

start_nfs() {
    modprobe lockd nlm_grace_period=1 nlm_timeout=3 # no waiting for the locks of former clients
    modprobe nfsd
    mount -t tmpfs new /var/lib/nfs
    mkdir -p /var/lib/nfs/{v4recovery,rpc_pipefs,nfsdcltrack} /run/rpcbind
    touch /var/lib/nfs/{etab,rmtab,state}
    mount -t nfsd nfsd /proc/fs/nfsd
    echo 10 >/proc/fs/nfsd/nfsv4leasetime
    echo 10 >/proc/fs/nfsd/nfsv4gracetime
    rpcbind -w
    exportfs -o rw,no_root_squash,insecure,no_subtree_check,fsid=0 127.0.0.1:/srv 192.168.77.2:/srv
    rpc.mountd
    rpc.nfsd 4
}
mount_nfs() {
    mount -t nfs "$1:/" "$2"
}

mount_when_ready() { # the server may need some seconds
    for _ in {1..60}; do
        "mount_$KIND" "$@" && return
        sleep 1
    done
}
"start_$KIND"
mount_when_ready 127.0.0.1 /mnt
export -f mount_when_ready "mount_$KIND"
export KIND
nsenter --net=/run/netns/second bash -c '
    mount -t sysfs sys /sys
    echo second-computer >/sys/fs/nfs/net/nfs_client/identifier
    mount_when_ready 192.168.77.1 /media'

cd /
mountpoint /mnt && mountpoint /media && "$PROGRAMS/officetests"
touch /opt/ended
echo o >/proc/sysrq-trigger
sleep 9
