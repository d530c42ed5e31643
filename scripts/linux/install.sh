#!/bin/sh
# Installs Daxel Lumaro for the person who runs this, without an administrator. An installed version stays beside it.
set -eu
package=$(dirname "$(readlink -f "$0")")
version=$(sed -n 's/^  "version": "\(.*\)",*$/\1/p' "$package/package.json")
share=${XDG_DATA_HOME:-$HOME/.local/share}
home="$share/Corvane/Daxel Lumaro"
commands="$HOME/.local/bin"

mkdir -p "$home/versions" "$share/applications" "$commands"
# What installations have left that were cut off; their names end with the ids of their processes.
for left in "$home"/versions/.[!.]*.[0-9]*; do
  kill -0 "${left##*.}" 2>/dev/null || rm -rf "$left"
done
trap 'rm -rf "$home/versions/.$version.$$"' EXIT
trap 'exit 1' HUP INT TERM
cp -R "$package" "$home/versions/.$version.$$"
if ! "$home/versions/.$version.$$/bin/node" --version >/dev/null 2>&1; then
  echo "This package can't run here: it is damaged, or made for another kind of computer." >&2
  exit 1
fi
if [ -e "$home/versions/$version" ]; then
  mv "$home/versions/$version" "$home/versions/.replaced.$$"
fi
mv "$home/versions/.$version.$$" "$home/versions/$version"
rm -rf "$home/versions/.replaced.$$"

# Where updates come from, and whose signature they need: no update changes that.
rm -rf "$home/resources"
mkdir "$home/resources"
if [ -e "$package/resources/app-update.yml" ]; then
  cp "$package/resources/app-update.yml" "$home/resources"
fi
for script in lumaro uninstall; do
  cp "$package/$script" "$home/.$script.$$"
  mv "$home/.$script.$$" "$home/$script"
done

# If this version doesn't start, the next start takes the one before.
before=$(basename "$(readlink "$home/current" || true)")
rm -f "$home/failed" "$home/trial"
if [ -n "$before" ] && [ "$before" != "$version" ]; then
  echo "$before" >"$home/trial"
fi
ln -sfn "versions/$version" "$home/next.$$"
mv -T "$home/next.$$" "$home/current"

ln -sfn "$home/lumaro" "$commands/lumaro"
# Where no desktop is known, links are opened by scripts that can't read quotes.
start="$commands/lumaro"
case $start in
  *[!A-Za-z0-9/._-]*) start="\"$home/lumaro\"" ;;
esac
# The entry in the menu of applications: its name, its icon, and which links it opens.
cat >"$share/applications/lumaro.desktop" <<ENTRY
[Desktop Entry]
Type=Application
Name=Daxel Lumaro
Comment=Look into digital twins of infrastructure
TryExec=$home/lumaro
Exec=$start %u
Icon=$home/current/src/root/windows/lumaro.png
StartupWMClass=lumaro
Categories=Engineering;Graphics;
MimeType=x-scheme-handler/daxel-lumaro;
ENTRY
if command -v update-desktop-database >/dev/null; then
  update-desktop-database -q "$share/applications" || true
elif command -v xdg-mime >/dev/null; then
  # Without the list of all entries, nobody would find the one that opens links.
  xdg-mime default lumaro.desktop x-scheme-handler/daxel-lumaro || true
fi

echo "Daxel Lumaro $version is installed. Start it from the menu, or with: $start"
browser=${CHROMIUM:-}
for name in chromium chromium-browser google-chrome google-chrome-stable; do
  found=$(command -v "$name" || true)
  # Those of snap packages, such as Ubuntu's Chromium, can't write to its folders.
  if [ -n "$found" ] && [ "$(basename "$(readlink -f "$found")")" != snap ] && ! head -c 1000 "$found" | grep -q /snap/; then
    browser=${browser:-$found}
  fi
done
if [ -z "$browser" ]; then
  echo "It draws its windows with Chromium or Google Chrome: install one of them first, but not as a snap package."
fi
