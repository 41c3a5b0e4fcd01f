// Runs the tools behind the npm scripts and collects their output, so that only failures are printed.
import { spawn } from 'node:child_process'
import path from 'node:path'

export const root = path.resolve(import.meta.dirname, '..')

export const quietEnv = {
  CI: '1',
  EXPO_OFFLINE: '1',
  EXPO_NO_TELEMETRY: '1',
  VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true',
  NO_COLOR: '1',
  // Without this cache, each of the many processes of a test run would compile the same modules again.
  NODE_COMPILE_CACHE: path.join(root, '.cache/compiled'),
  // The app uses the system's language, and the tests expect English. "C" is the only locale that every system has.
  // It's set as LC_MESSAGES, because with LC_ALL the browser couldn't use files with Chinese names.
  LC_MESSAGES: 'C',
  LANG: process.env.LC_ALL || process.env.LANG,
  LC_ALL: undefined,
}

export interface CommandResult {
  ok: boolean
  output: string
  seconds: number
}

export function run(
  command: string,
  args: readonly string[],
  env: Record<string, string> = {},
  cwd = root,
): Promise<CommandResult> {
  const started = performance.now()
  return new Promise(resolve => {
    const child = spawn(command, args, {
      cwd,
      env: { ...process.env, ...quietEnv, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    let output = ''
    const finish = (ok: boolean) => resolve({ ok, output, seconds: (performance.now() - started) / 1000 })
    child.stdout.on('data', chunk => {
      output += chunk
    })
    child.stderr.on('data', chunk => {
      output += chunk
    })
    child.on('error', error => {
      output += error.message
      finish(false)
    })
    child.on('close', code => finish(code === 0))
  })
}
