// Runs before every npm script on whatever Node.js the machine has, and installs what is missing.
// It may use nothing but Node.js itself.
import { execSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'

function lockedPackages(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {}
}

const wanted = lockedPackages('package-lock.json')
const present = lockedPackages('node_modules/.package-lock.json')
const missing = Object.entries(wanted).filter(
  ([path, entry]) =>
    path.startsWith('node_modules/') &&
    !entry.optional &&
    !entry.link &&
    present[path]?.version !== entry.version,
)
if (missing.length > 0) {
  console.log(`Installing ${missing.length} packages. This takes a minute or two, once.`)
  const started = Date.now()
  try {
    execSync('npm ci --no-fund --no-audit --loglevel=error', { stdio: ['ignore', 'ignore', 'pipe'] })
  } catch (error) {
    console.error(`The packages could not be installed.\n${error.stderr}`)
    process.exit(1)
  }
  console.log(`Installed in ${Math.round((Date.now() - started) / 1000)} s.`)
}
