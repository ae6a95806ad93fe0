#!/bin/bash
# The first program of the machine that run.sh starts. /mnt is the share, of Samba (KIND=smb) or of an NFS server, with
# its ordinary options. /media is the same share as a second computer has it, over a network cable of its own. So are, for
# smb, /run/beside, which keeps nothing to itself, and /run/alone, whose locks others don't see.
# /opt and /run/again show the same folder of the host, as to two virtual machines.
# Each program that is started takes a second here, so there are few of them.
export PATH=/usr/sbin:/usr/bin:/sbin:/bin LANG=C.UTF-8 QT_QPA_PLATFORM=offscreen
mount -t hostfs results /opt -o "$RESULTS"
exec >/opt/log 2>&1
mount -t proc proc /proc
mount -t tmpfs new /run
mount -t tmpfs -o size=200m new /srv # a test fills it
mkdir -m 777 /run/{tmp,beside,alone,again}
mount -t hostfs results /run/again -o "$RESULTS"
mkdir -m 2770 /srv/books # for all in its group
export TMPDIR=/run/tmp

modules_smb=(cifs nls_utf8 nls_iso8859-1 hmac cmac sha512_generic gcm ghash_generic ctr)
modules_nfs=(nfsd nfsv4)
modules="modules_$KIND[@]"
modprobe -a veth ipv6 "${!modules}"
echo >/proc/sys/kernel/modprobe # looks for no others
ip -batch - <<F
netns add second
link set lo up
link add server type veth peer name client netns second
addr add 192.168.77.1/24 dev server
link set server up
F
ip -n second -batch - <<F
addr add 192.168.77.2/24 dev client
link set client up
F

start_smb() {
    mkdir -p /run/samba/ncalrpc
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
    create mask = 0660
    directory mask = 0770
F
    smbd -D -l /run/samba -s /run/samba/smb.conf
    until (: </dev/tcp/127.0.0.1/445) 2>/dev/null; do sleep 0.2; done
}
mount_smb() {
    mount -t cifs "//$1/office" "$2" -o guest,file_mode=0660,dir_mode=0770,nosharesock,"${3:-brl}"
}

start_nfs() {
    mount -t tmpfs new /var/lib/nfs
    mkdir -p /var/lib/nfs/{v4recovery,rpc_pipefs,nfsdcltrack}
    touch /var/lib/nfs/{etab,rmtab,state}
    mount -t nfsd nfsd /proc/fs/nfsd
    echo 10 >/proc/fs/nfsd/nfsv4leasetime # no waiting for the locks of former clients
    echo 10 >/proc/fs/nfsd/nfsv4gracetime
    exportfs -o rw,no_root_squash,insecure,no_subtree_check,fsid=0 127.0.0.1:/srv 192.168.77.2:/srv
    rpc.mountd -N 3
    rpc.nfsd -N 3 4
}
mount_nfs() {
    mount -t nfs "$1:/" "$2"
}

"start_$KIND"
"mount_$KIND" 127.0.0.1 /mnt
export -f "mount_$KIND"
nsenter --net=/run/netns/second unshare --uts bash -c "
    echo second >/proc/sys/kernel/hostname # an NFS server knows its clients by their names
    mount_$KIND 192.168.77.1 /media
    mount_$KIND 192.168.77.1 /run/beside nolease
    mount_$KIND 192.168.77.1 /run/alone nobrl"

cd /
mountpoint /mnt && mountpoint /media && "$PROGRAMS/officetests" && touch /opt/passed
touch /opt/ended
echo o >/proc/sysrq-trigger
sleep 9
