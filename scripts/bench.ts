// npm run bench [name…]: runs the benchmarks and prints their results. Fails if one of them is marked TOO SLOW.
// - bench/*.bench.ts: run on the phone's JavaScript engine
// - bench/*.browser.ts: run in a browser with a CPU as slow as a phone's
// - bench/*.node.ts: run in Node.js, for code that runs on computers
import { execFileSync, spawn } from 'node:child_process'
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import { transformAsync } from '@babel/core'
import { build } from 'esbuild'
import { findBrowser } from './findBrowser.ts'

const root = path.resolve(import.meta.dirname, '..')
const outputFolder = path.join(root, '.cache/bench')
const engineFolder = { linux: 'linux64-bin', darwin: 'osx-bin', win32: 'win64-bin' }[
  process.platform as string
]
const engine = path.join(
  path.dirname(createRequire(import.meta.url).resolve('hermes-engine-cli/package.json')),
  engineFolder ?? 'linux64-bin',
  'hermes',
)

// The engine's command-line program has no console, no timers and none of the newer built-ins.
const prelude = `
var window = undefined, self = globalThis;
var console = { log: print, warn: print, error: print, info: print, debug: function () {} };
globalThis.console = console;
var nativeArrayMethods = {};
['concat', 'filter', 'map', 'slice', 'splice'].forEach(function (name) {
  nativeArrayMethods[name] = Array.prototype[name];
});
`

/**
 * Turns a benchmark into one script that the engine can run without a module loader. esbuild
 * bundles it with its imports, then Babel rewrites the newer syntax. The import order in
 * `contents` matters: the polyfills are installed before `nativeArrays` and the benchmark run.
 */
async function bundleBench(name: string): Promise<string> {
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
  const file = path.join(outputFolder, `${name}.js`)
  // The prelude goes first and isn't transformed. It has to save the engine's own array methods
  // before core-js can replace them, and define `console` before any bundled code prints.
  writeFileSync(file, prelude + (lowered?.code ?? ''))
  return file
}

/**
 * Shows the output live and also collects it, because the caller searches the text for failures. A
 * benchmark that fails still resolves, with its exit code.
 */
function runOnEngine(file: string): Promise<{ code: number; text: string }> {
  return new Promise(resolve => {
    const child = spawn(engine, ['-O', '-w', file], { stdio: ['ignore', 'pipe', 'pipe'] })
    let text = ''
    const onOutput = (chunk: Buffer) => {
      text += chunk
      process.stdout.write(chunk)
    }
    child.stdout.on('data', onOutput)
    child.stderr.on('data', onOutput)
    // `close` fires after both output streams have ended, so `text` is complete. The code is null
    // if a signal ended the process, which counts as failure 1.
    child.on('close', code => resolve({ code: code ?? 1, text }))
  })
}

const requestedNames = process.argv.slice(2)

/**
 * Returns names without their ending, so `list.bench.ts` is requested as `list`. Without
 * arguments, all benchmarks match.
 */
function findBenches(ending: string): string[] {
  return readdirSync(path.join(root, 'bench'))
    .filter(file => file.endsWith(ending))
    .map(file => file.slice(0, -ending.length))
    .filter(name => requestedNames.length === 0 || requestedNames.includes(name))
}

const engineBenches = findBenches('.bench.ts')
/**
 * The ending is added again because these files are imported by their complete name, and because
 * it tells later which of them need a browser.
 */
const nodeBenches = ['.browser.ts', '.node.ts'].flatMap(ending =>
  findBenches(ending).map(name => name + ending),
)
if (engineBenches.length + nodeBenches.length === 0) {
  console.error(`No benchmark is named ${requestedNames.join(' or ')}.`)
  process.exit(1)
}
mkdirSync(outputFolder, { recursive: true })
// Throws if the engine can't start, before time is spent on bundling.
execFileSync(engine, ['--version'], { stdio: 'ignore' })
let hasFailed = false
// Benchmarks run one after another, so that they don't compete for the processor and distort each
// other's times. A failure is only remembered, and the rest still run.
for (const name of engineBenches) {
  console.log(`\n${name}`)
  const { code, text } = await runOnEngine(await bundleBench(name))
  // The exit code alone isn't enough: a benchmark can print that it was too slow, or leave a
  // rejected promise, and still end with 0.
  if (code !== 0 || /TOO SLOW|Unhandled promise rejection/.test(text)) hasFailed = true
}
// For journeys, `findBrowser` prefers the headless shell. Benchmarks need the complete browser that users have.
if (nodeBenches.some(file => file.endsWith('.browser.ts')) && !process.env.TARN_BROWSER) {
  const browserPath = await findBrowser()
  // For example, `/usr/bin/chromium-headless-shell` becomes `/usr/bin/chromium`. The variable must
  // be set before the imports below, because `findBrowser` prefers it to its own search.
  if (browserPath) process.env.TARN_BROWSER = browserPath.replace(/-headless-shell$/, '')
}
for (const file of nodeBenches) {
  console.log(`\n${file.split('.')[0]}`)
  const bench: { default: () => Promise<boolean> } = await import(path.join(root, 'bench', file))
  // These benchmarks report their result by returning true or false instead of by printed text.
  if (!(await bench.default())) hasFailed = true
}
process.exit(hasFailed ? 1 : 0)
