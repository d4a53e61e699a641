// The two scripts that replace the portable executable, for Windows PowerShell 5.1. They are constants: every path
// reaches them through "install.json", and is used literally, since a folder's name may hold brackets.

/** Starts the installer as a process of its own, which outlives the application. */
export const portableLaunchScript = `$ErrorActionPreference = 'Stop'
$installer = [IO.Path]::Combine($PSScriptRoot, 'install.ps1')
$request = [IO.Path]::Combine($PSScriptRoot, 'install.json')
$switches = '-NoLogo -NoProfile -NonInteractive -ExecutionPolicy Bypass'
$start = New-Object Diagnostics.ProcessStartInfo
$start.FileName = [IO.Path]::Combine($PSHOME, 'powershell.exe')
$start.Arguments = $switches + ' -File "' + $installer + '" -RequestFile "' + $request + '"'
$start.UseShellExecute = $true
$start.WindowStyle = 'Hidden'
$null = [Diagnostics.Process]::Start($start)
`

/**
 * Run as install.ps1, with a request file that names every path. It copies the package beside the
 * target and checks the digest before and after the copy, so later steps are only renames in one
 * folder. It then writes the ready file, waits up to 120 seconds for the application, and tries
 * the first rename 60 times, half a second apart. $moved picks the recovery: once the old program
 * is moved aside, it is put back and started; before that, it is started only if the application
 * has gone. A backtick or a dollar before a brace would break this template string.
 */
export const portableInstallScript = `param([Parameter(Mandatory = $true)][string]$RequestFile)
$ErrorActionPreference = 'Stop'

function Get-Digest([string]$Path) {
  return (Get-FileHash -LiteralPath $Path -Algorithm SHA256).Hash.ToLowerInvariant()
}

function Start-Application([string]$Path) {
  $start = New-Object Diagnostics.ProcessStartInfo
  $start.FileName = $Path
  $start.WorkingDirectory = [IO.Path]::GetDirectoryName($Path)
  $start.UseShellExecute = $true
  $null = [Diagnostics.Process]::Start($start)
}

# The launcher of a portable executable keeps its file locked a little longer than the application runs.
function Move-LockedFile([string]$From, [string]$To) {
  for ($attempt = 1; $true; $attempt++) {
    try {
      [IO.File]::Move($From, $To)
      return
    } catch {
      if ($attempt -ge 60) { throw }
      Start-Sleep -Milliseconds 500
    }
  }
}

$result = [IO.Path]::Combine($PSScriptRoot, 'result.txt')
$checked = $false
$moved = $false
try {
  $request = ConvertFrom-Json -InputObject ([IO.File]::ReadAllText($RequestFile, [Text.Encoding]::UTF8))
  $result = $request.result
  $target = [IO.Path]::GetFullPath($request.target)
  $source = [IO.Path]::GetFullPath($request.source)
  $backup = $target + '.previous-' + $request.id
  $staging = $target + '.incoming-' + $request.id
  $extension = [IO.Path]::GetExtension($target)
  if ($target -eq $source -or $extension -ne '.exe' -or $request.id -notmatch '^[0-9a-f-]{36}$') {
    throw 'Invalid update paths'
  }
  $checked = $true

  if ((Get-Digest $source) -ne $request.sha256) { throw 'Update checksum mismatch' }
  [IO.File]::Copy($source, $staging)
  if ((Get-Digest $staging) -ne $request.sha256) { throw 'Copied update checksum mismatch' }
  [IO.File]::WriteAllText($request.ready, 'ready')

  $application = Get-Process -Id $request.pid -ErrorAction SilentlyContinue
  if ($application -and -not $application.WaitForExit(120000)) {
    throw 'Application is still running; update cancelled'
  }
  Move-LockedFile $target $backup
  $moved = $true
  [IO.File]::Move($staging, $target)
  Start-Application $target
  [IO.File]::WriteAllText($result, 'installed')
} catch {
  $message = $_.Exception.Message
  try {
    if ($moved -and [IO.File]::Exists($backup)) {
      [IO.File]::Delete($target)
      [IO.File]::Move($backup, $target)
      Start-Application $target
    } elseif ($checked -and -not $moved) {
      $application = Get-Process -Id $request.pid -ErrorAction SilentlyContinue
      if (-not $application) { Start-Application $target }
    }
  } catch {
    $message = $message + '; ' + $_.Exception.Message
  }
  [IO.File]::WriteAllText($result, $message)
} finally {
  if ($checked -and [IO.File]::Exists($staging)) { [IO.File]::Delete($staging) }
}
`
