# Sourced by the scripts in the root folder. Finds the .NET SDK and installs missing packages when run as root; otherwise says what to
# install.

root="$(cd "$(dirname "${BASH_SOURCE[0]}")/../.." && pwd)"
export DOTNET_CLI_TELEMETRY_OPTOUT=1 DOTNET_NOLOGO=1

# install_sdk: installs the .NET SDK, if the system has a package for it.
install_sdk() {
  [ "$(id -u)" -eq 0 ] && command -v apt-get >/dev/null || return 1
  apt-get update >/tmp/undercut-setup.log 2>&1
  apt-cache show dotnet-sdk-10.0 >/dev/null 2>&1 || return 1
  echo "Installing: dotnet-sdk-10.0"
  DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends dotnet-sdk-10.0 >>/tmp/undercut-setup.log 2>&1
}

# has_sdk DOTNET: tells whether this dotnet has the version that global.json requires. A later one doesn't work.
has_sdk() { "$1" --list-sdks 2>/dev/null | grep '^10\.' >/dev/null; }

# Microsoft's install script puts the SDK into ~/.dotnet and leaves the PATH as it is, even if that leads to an older version.
if ! has_sdk dotnet && has_sdk "${HOME:-}/.dotnet/dotnet"; then PATH="$HOME/.dotnet:$PATH"; fi
command -v dotnet >/dev/null || install_sdk ||
  { echo "The .NET 10 SDK isn't installed. Get it from https://dotnet.microsoft.com/download/dotnet/10.0, then run this again." >&2; exit 1; }

# Macs have no flock. Without it, nothing prevents two builds at once.
command -v flock >/dev/null || flock() {
  while [[ "$1" == -* ]]; do shift; done
  shift
  "$@"
}

# need_sdk: fails with a message if .NET is installed, but not the required version.
# Also installs what a minimal server may lack: ICU, which .NET needs to start, and certificates to download packages.
need_sdk() {
  need_packages "$icu" ca-certificates || true
  has_sdk dotnet && return 0
  echo "This needs the .NET 10 SDK, but only these versions are installed: $(dotnet --list-sdks | cut -d' ' -f1 | paste -sd, -). Get it from https://dotnet.microsoft.com/download/dotnet/10.0" >&2
  return 1
}

# offered PACKAGE...: prints the names of these packages in this release. Virtual packages are resolved, because they can't be installed.
offered() {
  local choice package name
  for choice in "$@"; do
    for package in ${choice//|/ }; do
      name="$(apt-cache show "$package" 2>/dev/null | sed -n 's/^Package: //p' | tail -n 1)"
      [ -z "$name" ] || { echo "$name"; break; }
    done
  done
}

# need_packages PACKAGE...: installs missing Debian packages when run as root; otherwise names them and fails.
# "a|b" stands for whichever of the two this release has.
need_packages() {
  command -v dpkg-query >/dev/null || return 0
  local missing=() choice package
  for choice in "$@"; do
    for package in ${choice//|/ }; do
      dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' && continue 2
    done
    missing+=("$choice")
  done
  [ ${#missing[@]} -eq 0 ] && return 0
  if [ "$(id -u)" -ne 0 ]; then
    local names; names="$(offered "${missing[@]}" | xargs)"
    echo "Missing: ${names:-${missing[*]}}. Install with: sudo apt-get install ${names:-${missing[*]%%|*}}" >&2
    return 1
  fi
  echo "Installing: ${missing[*]}"
  apt-get update >/tmp/undercut-setup.log 2>&1
  DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends $(offered "${missing[@]}") \
    >>/tmp/undercut-setup.log 2>&1 || { tail -n 5 /tmp/undercut-setup.log >&2; return 1; }
}

icu="libicu[0-9][0-9]"
window_packages=(libgl1 libgl1-mesa-dri libegl1 libx11-6 libxrandr2 libxinerama1 libxcursor1 libxi6 "libasound2|libasound2t64" "$icu")

# build PROJECT [OPTION...]: prints nothing unless the build fails, and skips it if no file has changed since the last one (by change
# time, so files with old modification dates count, too). The lock prevents two builds at once, which can break each other.
build() {
  local log stamp started last
  mkdir -p "$root/artifacts" 2>/dev/null || true
  stamp="$root/artifacts/.built-$(tr -c 'A-Za-z0-9.\n' _ <<<"$*")"
  [ -d "$root/artifacts/bin" ] && [ -f "$stamp" ] && [ -z "$(find "$root" \( -path "$root/artifacts" -o -path "$root/.git" \) -prune \
    -o -newercm "$stamp" -print)" ] && return 0
  # A server often runs as a user who may not change the program.
  [ -w "$root/artifacts" ] || {
    echo "The program has changed since it was last built, and $(id -un) can't write to $root/artifacts. As the user who owns that folder, run: $root/$(basename "$0") --help" >&2
    return 1
  }
  need_sdk || return 1
  [ -d "$root/artifacts/bin" ] || [ ! -t 2 ] || echo "Building for the first time. This takes a minute or two." >&2
  # MSBuild takes a file with an old modification date for compiled, even if it has just been moved here, say from a backup.
  last="$root/artifacts/.last-build"
  [ ! -f "$last" ] || find "$root" \( -path "$root/artifacts" -o -path "$root/.git" \) -prune \
    -o -type f -newercm "$last" ! -newer "$last" -exec touch -c {} + || true
  touch "$last"
  log="$(mktemp)"; started="$(mktemp)"
  if ! flock -o "$root/artifacts/.lock" dotnet build "$root/$1" -v q --nologo "${@:2}" >"$log" 2>&1; then
    { grep -E 'error|warning' "$log" | sort -u || head -n 5 "$log"; } | head -n 40 >&2 || true
    rm -f "$log" "$started"; echo "The build failed. The errors are above." >&2; return 1
  fi
  touch -r "$started" "$stamp"
  rm -f "$log" "$started"
}

# render_sounds [-n]: renders the sounds if they have changed. If another process is doing so, waits for it; with -n, leaves it to that.
render_sounds() {
  build tools/sound -c Release
  flock "$@" "$root/artifacts/.sounds" nice dotnet "$root/artifacts/bin/SoundTool/release/soundtool.dll" render "$root/artifacts/sounds" >/dev/null
}
