// Bundles the phone apps, for journeys on phones and for the bytecode compiler.
import { readdirSync, renameSync, rmSync } from 'node:fs'
import path from 'node:path'
import { type PhonePlatform, writeModuleDefinitions } from '@tarn/phone-host'
import { type CommandResult, root, run } from './run.ts'
import { buildIfChanged } from './webBuild.ts'

const PLATFORMS: PhonePlatform[] = ['android', 'ios']
const outputFolder = path.join(root, 'dist/phones')

/**
 * As in release builds, the JavaScript isn't minified, because the bytecode compiler makes it smaller anyway. Errors
 * therefore contain the names of functions, and the source map leads to their lines.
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
  await Promise.all(PLATFORMS.map(platform => writeModuleDefinitions(root, platform, outputFolder)))
}

/**
 * Release builds contain bytecode from this compiler, which supports fewer language features than other engines.
 * Optimizations are turned off: they take four fifths of the time, and aren't needed to find out whether the code
 * compiles.
 */
export function compileToBytecode(platform: PhonePlatform): Promise<CommandResult> {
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
