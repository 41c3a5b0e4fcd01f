// Builds the browser app, unless its sources are unchanged since the last build.
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { root, run } from './run.ts'
import { encodePublicKey, testSigningKey } from './testUpdateManifest.ts'

function hashSources(): string {
  const hash = createHash('sha256')
  const hashFile = (name: string) => hash.update(name).update(readFileSync(path.join(root, name)))
  for (const folder of ['src', 'packages', 'assets', 'public', 'bench/emptyApp']) {
    const names = readdirSync(path.join(root, folder), { recursive: true, withFileTypes: true })
      .filter(entry => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
      .map(entry => path.relative(root, path.join(entry.parentPath, entry.name)))
      .filter(name => !/node_modules|^packages\/(demo-desktop|phone-host)/.test(name))
    for (const name of names.sort()) hashFile(name)
  }
  for (const name of [
    'app.json',
    'babel.config.cjs',
    'metro.config.cjs',
    'package.json',
    'package-lock.json',
    'tsconfig.json',
  ])
    hashFile(name)
  return hash.digest('hex')
}

/**
 * Returns the folder of the build. The build with the gallery is for screenshots and tests, and must never be
 * published.
 */
export function buildWeb({ gallery = false } = {}): Promise<string> {
  if (!gallery) return exportApp('dist/web', {})
  return exportApp('dist/gallery', {
    EXPO_PUBLIC_TARN_GALLERY: '1',
    EXPO_PUBLIC_TARN_UPDATE_KEY: encodePublicKey(testSigningKey),
  })
}

/** Builds an Expo app with one word on a single page, which benchmarks use as their baseline. */
export function buildEmptyApp(): Promise<string> {
  return exportApp('dist/empty', {}, 'bench/emptyApp')
}

const exportApp = (name: string, env: Record<string, string>, project = '.') =>
  buildIfChanged(name, async folder => {
    const args = ['export', '--platform', 'web', '--output-dir', folder]
    const built = await run('expo', args, env, path.join(root, project))
    if (!built.ok) throw new Error(`The browser app could not be built.\n${built.output.slice(-4000)}`)
  })

/**
 * Runs `buildInto` for an empty folder, unless the folder was already built from the same sources. Returns its path.
 */
export async function buildIfChanged(
  name: string,
  buildInto: (folder: string) => Promise<void>,
): Promise<string> {
  const folder = path.join(root, name)
  const stampFile = `${folder}.stamp`
  const stamp = hashSources()
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return folder
  console.log(`Building ${name}…`)
  rmSync(stampFile, { force: true })
  rmSync(folder, { recursive: true, force: true })
  await buildInto(folder)
  writeFileSync(stampFile, stamp)
  return folder
}
