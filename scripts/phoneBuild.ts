// Bundles the phone apps, for the journeys on phones and for the phones' own compiler.
import { readdirSync, renameSync, rmSync } from 'node:fs'
import path from 'node:path'
import { describeApp, type Platform } from '@tarn/phone-host'
import { type CommandResult, root, run } from './run.ts'
import { buildIfChanged } from './webBuild.ts'

const PLATFORMS: Platform[] = ['android', 'ios']
const outputFolder = path.join(root, 'dist/phones')

/**
 * The JavaScript is left as it was written, as in a release: the compiler makes it small. So errors name its
 * functions, and the map names their lines.
 */
export async function buildPhones(): Promise<void> {
  await buildIfChanged('dist/phones', async () => {
    const exportFolder = path.join(outputFolder, 'made')
    const platforms = PLATFORMS.flatMap(platform => ['--platform', platform])
    const options = ['--no-bytecode', '--no-minify', '--source-maps']
    const built = await run('expo', ['export', ...platforms, ...options, '--output-dir', exportFolder])
    if (!built.ok) throw new Error(`The phone apps failed to bundle.\n${built.output.slice(-4000)}`)
    for (const platform of PLATFORMS) {
      const bundles = path.join(exportFolder, '_expo/static/js', platform)
      for (const file of readdirSync(bundles))
        renameSync(
          path.join(bundles, file),
          path.join(outputFolder, platform + file.slice(file.indexOf('.'))),
        )
    }
    rmSync(exportFolder, { recursive: true })
  })
  await Promise.all(PLATFORMS.map(platform => describeApp(root, platform, outputFolder)))
}

/**
 * Release builds run what this compiler makes of the bundle; it knows less of the language than other engines. Whether
 * it takes the app shows without its optimisations, which are four fifths of the work.
 */
export function compileToBytecode(platform: Platform): Promise<CommandResult> {
  const system = { linux: 'linux64-bin/hermesc', darwin: 'osx-bin/hermesc' }[process.platform as string]
  const compiler = path.join(root, 'node_modules/hermes-compiler/hermesc', system ?? 'win64-bin/hermesc.exe')
  const target = path.join(outputFolder, `${platform}.hbc`)
  return run(compiler, [
    '-w',
    '-O0',
    '-emit-binary',
    '-out',
    target,
    path.join(outputFolder, `${platform}.js`),
  ])
}
