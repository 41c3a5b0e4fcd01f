// Builds the browser app, unless the last build was made from the same sources.
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { root, run } from './run.ts'
import { encodePublicKey, testKey } from './testRelease.ts'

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

/** Returns the folder of the build. The one with the gallery is for pictures and never for users. */
export function buildWeb({ gallery = false } = {}): Promise<string> {
  if (!gallery) return exportApp('dist/web', {})
  return exportApp('dist/gallery', {
    EXPO_PUBLIC_TARN_GALLERY: '1',
    EXPO_PUBLIC_TARN_UPDATE_KEY: encodePublicKey(testKey),
  })
}

/** An app of the same framework with one word on one page, for the benches. */
export function buildEmptyApp(): Promise<string> {
  return exportApp('dist/empty', {}, 'bench/emptyApp')
}

const exportApp = (name: string, env: Record<string, string>, project = '.') =>
  buildIfChanged(name, async folder => {
    const args = ['export', '--platform', 'web', '--output-dir', folder]
    const built = await run('expo', args, env, path.join(root, project))
    if (!built.ok) throw new Error(`The browser app could not be built.\n${built.output.slice(-4000)}`)
  })

/** Leaves a folder that was made from the same sources as it is. */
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
