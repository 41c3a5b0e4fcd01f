// Builds the browser app, unless the last build was made from the same sources.
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { root, run } from './run.ts'

function sourceStamp(): string {
  const hash = createHash('sha256')
  const add = (name: string) => hash.update(name).update(readFileSync(path.join(root, name)))
  for (const folder of ['src', 'packages', 'assets', 'public', 'bench/emptyApp']) {
    const names = readdirSync(path.join(root, folder), { recursive: true, withFileTypes: true })
      .filter(entry => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
      .map(entry => path.relative(root, path.join(entry.parentPath, entry.name)))
      .filter(name => !name.includes('node_modules') && !name.startsWith('packages/demo-desktop'))
    for (const name of names.sort()) add(name)
  }
  for (const name of [
    'app.json',
    'babel.config.cjs',
    'metro.config.cjs',
    'package.json',
    'package-lock.json',
    'tsconfig.json',
  ])
    add(name)
  return hash.digest('hex')
}

/** Returns the folder of the build. The one with the gallery is for pictures and never for users. */
export function buildWeb({ gallery = false } = {}): Promise<string> {
  return gallery ? build('dist/gallery', { EXPO_PUBLIC_TARN_GALLERY: '1' }) : build('dist/web', {})
}

/** An app of the same framework with one word on one page, for the benches. */
export function buildEmptyApp(): Promise<string> {
  return build('dist/empty', {}, 'bench/emptyApp')
}

async function build(name: string, env: Record<string, string>, project = '.'): Promise<string> {
  const folder = path.join(root, name)
  const stampFile = `${folder}.stamp`
  const stamp = sourceStamp()
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return folder
  console.log('Building the browser app…')
  rmSync(stampFile, { force: true })
  const args = ['export', '--platform', 'web', '--output-dir', folder]
  const built = await run('expo', args, env, path.join(root, project))
  if (!built.ok) throw new Error(`The browser app could not be built.\n${built.output.slice(-4000)}`)
  writeFileSync(stampFile, stamp)
  return folder
}
