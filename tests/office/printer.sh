#!/usr/bin/env bash
# Prints on a print server of its own, which keeps its files in the current folder: printer.sh PROGRAM. Its printer is as
# many are: it leaves white edges, and knows no paper sizes but its own.
set -euo pipefail
mkdir ppd
cat >ppd/Laser.ppd <<F
*PPD-Adobe: "4.3"
*LanguageEncoding: ISOLatin1
*OpenUI *PageSize: PickOne
*DefaultPageSize: A4
*PageSize A4: ""
*PageSize Letter: ""
*CloseUI: *PageSize
*PaperDimension A4: "595 842"
*ImageableArea A4: "8 8 587 826"
*PaperDimension Letter: "612 792"
*ImageableArea Letter: "8 8 604 776"
*OpenUI *Duplex: PickOne
*DefaultDuplex: DuplexNoTumble
*Duplex None: ""
*Duplex DuplexNoTumble: ""
*CloseUI: *Duplex
F
cat >printers.conf <<F
<DefaultPrinter Laser>
DeviceURI file:/dev/null
State Stopped
Accepting Yes
</DefaultPrinter>
F
cat >cupsd.conf <<F
Listen $PWD/socket
DirtyCleanInterval 0
<Location />
</Location>
F
cat >cups-files.conf <<F
ServerRoot $PWD
RequestRoot $PWD/spool
CacheDir $PWD/cache
StateDir $PWD/state
ErrorLog stderr
AccessLog $PWD/access
F
/usr/sbin/cupsd -f -c "$PWD/cupsd.conf" -s "$PWD/cups-files.conf" &
trap 'kill $!' EXIT
until [ -e socket ]; do sleep 0.2; done
HOME=$PWD CUPS_SERVER=$PWD/socket CUPS_SERVERROOT=$PWD "$1"
