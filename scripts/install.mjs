// Runs before every npm script on whatever Node.js the machine has, and installs what is missing.
// It may use nothing but Node.js itself.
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
    // Many who write for React Native have the setting on that leaves out what packages expect beside them.
    execSync('npm ci --legacy-peer-deps=false --no-fund --no-audit --loglevel=error', {
      stdio: ['ignore', 'ignore', 'pipe'],
    })
  } catch (error) {
    console.error(`The packages could not be installed.\n${error.stderr}`)
    process.exit(1)
  }
  // Without a way to its registry, npm 10 ends as if all were well.
  const left = missingPackages()
  if (left.length > 0) {
    console.error(
      `${left.length} packages could not be installed. Check that npm can reach its registry: npm ping`,
    )
    process.exit(1)
  }
  console.log(`Installed in ${Math.round((Date.now() - started) / 1000)} s.`)
}
