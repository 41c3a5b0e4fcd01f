// Builds the browser app, unless the last build was made from the same sources.
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { root, run } from './run.ts'

export const webFolder = path.join(root, 'dist/web')
const stampFile = path.join(root, 'dist/web.stamp')

function sourceStamp(): string {
  const hash = createHash('sha256')
  const add = (name: string) => hash.update(name).update(readFileSync(path.join(root, name)))
  for (const folder of ['src', 'packages', 'assets']) {
    const names = readdirSync(path.join(root, folder), { recursive: true, withFileTypes: true })
      .filter(entry => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
      .map(entry => path.relative(root, path.join(entry.parentPath, entry.name)))
      .filter(name => !name.includes('node_modules') && !name.startsWith('packages/demo-desktop'))
    for (const name of names.sort()) add(name)
  }
  for (const name of ['app.json', 'package-lock.json', 'tsconfig.json']) add(name)
  return hash.digest('hex')
}

export async function buildWeb(options: { development?: boolean } = {}): Promise<string> {
  const stamp = sourceStamp() + (options.development ? ' development' : '')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return webFolder
  console.log('Building the browser app…')
  rmSync(stampFile, { force: true })
  const built = await run('expo', ['export', '--platform', 'web', '--output-dir', webFolder], {
    ...(options.development && { EXPO_PUBLIC_TARN_GALLERY: '1' }),
  })
  if (!built.ok) throw new Error(`The browser app could not be built.\n${built.output.slice(-4000)}`)
  writeFileSync(stampFile, stamp)
  return webFolder
}
