// npm run bench [name…]: runs bench/*.bench.ts on the phone's JavaScript engine, bench/*.browser.ts in a browser
// that is slowed like a phone, and bench/*.node.ts, which measures what runs on computers, here. Prints their ratios;
// one marked TOO SLOW makes the command fail.
import { execFileSync, spawn } from 'node:child_process'
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import { transformAsync } from '@babel/core'
import { build } from 'esbuild'
import { findBrowser } from './browser.ts'

const root = path.resolve(import.meta.dirname, '..')
const out = path.join(root, '.cache/bench')
const folder = { linux: 'linux64-bin', darwin: 'osx-bin', win32: 'win64-bin' }[process.platform as string]
const engine = path.join(
  path.dirname(createRequire(import.meta.url).resolve('hermes-engine-cli/package.json')),
  folder ?? 'linux64-bin',
  'hermes',
)

// The command-line engine has no console, no timers and none of the newer built-ins.
const prelude = `
var window = undefined, self = globalThis;
var console = { log: print, warn: print, error: print, info: print, debug: function () {} };
globalThis.console = console;
var nativeArrayMethods = {};
['concat', 'filter', 'map', 'slice', 'splice'].forEach(function (name) {
  nativeArrayMethods[name] = Array.prototype[name];
});
`

async function program(name: string): Promise<string> {
  const bundled = await build({
    stdin: {
      contents: `import 'core-js/stable'\nimport './nativeArrays'\nimport './${name}.bench.ts'`,
      resolveDir: path.join(root, 'bench'),
      loader: 'ts',
    },
    bundle: true,
    write: false,
    format: 'iife',
    platform: 'neutral',
    mainFields: ['module', 'main'],
    conditions: ['import', 'default'],
    resolveExtensions: ['.web.tsx', '.web.ts', '.tsx', '.ts', '.mjs', '.js', '.json'],
    alias: { 'react-native': 'react-native-web' },
    define: { 'process.env.NODE_ENV': '"production"', __DEV__: 'false' },
    jsx: 'automatic',
    tsconfig: path.join(root, 'tsconfig.json'),
    logLevel: 'error',
  })
  const lowered = await transformAsync(bundled.outputFiles[0]?.text ?? '', {
    babelrc: false,
    configFile: false,
    compact: false,
    sourceType: 'script',
    presets: [['@babel/preset-env', { targets: { ie: '11' }, modules: false }]],
  })
  const file = path.join(out, `${name}.js`)
  writeFileSync(file, prelude + (lowered?.code ?? ''))
  return file
}

function run(file: string): Promise<{ code: number; text: string }> {
  return new Promise(resolve => {
    const child = spawn(engine, ['-O', '-w', file], { stdio: ['ignore', 'pipe', 'pipe'] })
    let text = ''
    const take = (chunk: Buffer) => {
      text += chunk
      process.stdout.write(chunk)
    }
    child.stdout.on('data', take)
    child.stderr.on('data', take)
    child.on('close', code => resolve({ code: code ?? 1, text }))
  })
}

const wanted = process.argv.slice(2)

function benches(ending: string): string[] {
  return readdirSync(path.join(root, 'bench'))
    .filter(file => file.endsWith(ending))
    .map(file => file.slice(0, -ending.length))
    .filter(name => wanted.length === 0 || wanted.includes(name))
}

const onEngine = benches('.bench.ts')
const here = ['.browser.ts', '.node.ts'].flatMap(ending => benches(ending).map(name => name + ending))
if (onEngine.length + here.length === 0) {
  console.error(`No benchmark is named ${wanted.join(' or ')}.`)
  process.exit(1)
}
mkdirSync(out, { recursive: true })
execFileSync(engine, ['--version'], { stdio: 'ignore' })
let failed = false
for (const name of onEngine) {
  console.log(`\n${name}`)
  const { code, text } = await run(await program(name))
  if (code !== 0 || /TOO SLOW|Unhandled promise rejection/.test(text)) failed = true
}
// Journeys do with the browser without windows; people have the whole one.
if (here.some(file => file.endsWith('.browser.ts')) && !process.env.TARN_BROWSER) {
  const found = await findBrowser()
  if (found) process.env.TARN_BROWSER = found.replace(/-headless-shell$/, '')
}
for (const file of here) {
  console.log(`\n${file.split('.')[0]}`)
  const bench: { default: () => Promise<boolean> } = await import(path.join(root, 'bench', file))
  if (!(await bench.default())) failed = true
}
process.exit(failed ? 1 : 0)
