// Runs before every npm script and installs missing packages. It runs on any version of Node.js that the machine has,
// and can't use any packages itself.
import { execSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'

function lockedPackages(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {}
}

function missingPackages() {
  const wanted = lockedPackages('package-lock.json')
  const present = lockedPackages('node_modules/.package-lock.json')
  return Object.entries(wanted).filter(
    ([path, entry]) =>
      path.startsWith('node_modules/') &&
      !entry.optional &&
      !entry.link &&
      present[path]?.version !== entry.version,
  )
}

const missing = missingPackages()
if (missing.length > 0) {
  console.log(`Installing ${missing.length} packages. This takes a minute or two the first time.`)
  const started = Date.now()
  try {
    // Many React Native developers have enabled `legacy-peer-deps` globally, which would leave out peer dependencies.
    execSync('npm ci --legacy-peer-deps=false --no-fund --no-audit --loglevel=error', {
      stdio: ['ignore', 'ignore', 'pipe'],
    })
  } catch (error) {
    console.error(`The packages could not be installed.\n${error.stderr}`)
    process.exit(1)
  }
  // npm 10 reports success even if it can't reach its registry.
  const left = missingPackages()
  if (left.length > 0) {
    console.error(
      `${left.length} packages could not be installed. Check that npm can reach its registry: npm ping`,
    )
    process.exit(1)
  }
  console.log(`Installed in ${Math.round((Date.now() - started) / 1000)} s.`)
}
