// Bundles the phone apps, for the journeys on phones and for the phones' own compiler.
import { readdirSync, renameSync, rmSync } from 'node:fs'
import path from 'node:path'
import { describeApp, type Platform } from '@tarn/phone-host'
import { type Outcome, root, run } from './run.ts'
import { once } from './webBuild.ts'

const PLATFORMS: Platform[] = ['android', 'ios']
const folder = path.join(root, 'dist/phones')

/**
 * The JavaScript is left as it was written, as in a release: the compiler makes it small. So errors name its
 * functions, and the map names their lines.
 */
export async function buildPhones(): Promise<void> {
  await once('dist/phones', async () => {
    const made = path.join(folder, 'made')
    const platforms = PLATFORMS.flatMap(platform => ['--platform', platform])
    const how = ['--no-bytecode', '--no-minify', '--source-maps']
    const built = await run('expo', ['export', ...platforms, ...how, '--output-dir', made])
    if (!built.ok) throw new Error(`The phone apps failed to bundle.\n${built.output.slice(-4000)}`)
    for (const platform of PLATFORMS) {
      const bundles = path.join(made, '_expo/static/js', platform)
      for (const file of readdirSync(bundles))
        renameSync(path.join(bundles, file), path.join(folder, platform + file.slice(file.indexOf('.'))))
    }
    rmSync(made, { recursive: true })
  })
  await Promise.all(PLATFORMS.map(platform => describeApp(root, platform, folder)))
}

/**
 * Release builds run what this compiler makes of the bundle; it knows less of the language than other engines. Whether
 * it takes the app shows without its optimisations, which are four fifths of the work.
 */
export function compileForPhones(platform: Platform): Promise<Outcome> {
  const system = { linux: 'linux64-bin/hermesc', darwin: 'osx-bin/hermesc' }[process.platform as string]
  const compiler = path.join(root, 'node_modules/hermes-compiler/hermesc', system ?? 'win64-bin/hermesc.exe')
  const target = path.join(folder, `${platform}.hbc`)
  return run(compiler, ['-w', '-O0', '-emit-binary', '-out', target, path.join(folder, `${platform}.js`)])
}
