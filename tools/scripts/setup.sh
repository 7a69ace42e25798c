# Sourced by the commands in the root folder: finds the SDK, installs what the machine lacks where that is allowed, and says what is
# missing where it is not.

root="$(cd "$(dirname "${BASH_SOURCE[0]}")/../.." && pwd)"
export DOTNET_CLI_TELEMETRY_OPTOUT=1 DOTNET_NOLOGO=1

# install_sdk: some systems offer it as a package.
install_sdk() {
  [ "$(id -u)" -eq 0 ] && command -v apt-get >/dev/null || return 1
  apt-get update >/tmp/undercut-setup.log 2>&1
  apt-cache show dotnet-sdk-10.0 >/dev/null 2>&1 || return 1
  echo "Installing: dotnet-sdk-10.0"
  DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends dotnet-sdk-10.0 >>/tmp/undercut-setup.log 2>&1
}
command -v dotnet >/dev/null || install_sdk ||
  { echo "The .NET 10 SDK is missing: get it from https://dotnet.microsoft.com/download/dotnet/10.0, then run this again." >&2; exit 1; }

# need_sdk: says so when the machine has .NET, but not the version that global.json holds on to. A later one doesn't do.
# Bare servers lack ICU, without which it can't even begin, and the certificates to fetch packages with.
need_sdk() {
  need_packages "$icu" ca-certificates || true
  dotnet --list-sdks | grep -q '^10\.' && return 0
  echo "Building needs the .NET 10 SDK; this machine has: $(dotnet --list-sdks | cut -d' ' -f1 | paste -sd, -)." >&2
  return 1
}

# offered PACKAGE...: what this release calls them. A name that only stands for several others can't be installed.
offered() {
  local choice package name
  for choice in "$@"; do
    for package in ${choice//|/ }; do
      name="$(apt-cache show "$package" 2>/dev/null | sed -n 's/^Package: //p' | tail -n 1)"
      [ -z "$name" ] || { echo "$name"; break; }
    done
  done
}

# need_packages PACKAGE...: Debian packages that are not there are installed as root, or named.
# "a|b" takes whichever of the two this release has.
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

# build PROJECT [OPTION...]: quiet when all is well, and at once when nothing has changed since, also by files that kept their
# old dates; one at a time, because two at once can trip over each other.
build() {
  local log stamp started
  mkdir -p "$root/artifacts"
  stamp="$root/artifacts/.built-$(tr -c 'A-Za-z0-9.\n' _ <<<"$*")"
  [ -d "$root/artifacts/bin" ] && [ -f "$stamp" ] && [ -z "$(find "$root" \( -path "$root/artifacts" -o -path "$root/.git" \) -prune \
    -o -newercm "$stamp" -print -quit)" ] && return 0
  need_sdk || return 1
  log="$(mktemp)"; started="$(mktemp)"
  if ! flock -o "$root/artifacts/.lock" dotnet build "$root/$1" -v q --nologo "${@:2}" >"$log" 2>&1; then
    { grep -E 'error|warning' "$log" | sort -u || head -n 5 "$log"; } | head -n 40 >&2 || true
    rm -f "$log" "$started"; echo "The build failed." >&2; return 1
  fi
  touch -r "$started" "$stamp"
  rm -f "$log" "$started"
}
