// Runs the tools behind the npm scripts and keeps what they say, so that only failures are loud.
import { spawn } from 'node:child_process'
import path from 'node:path'

export const root = path.resolve(import.meta.dirname, '..')

export const quietEnv = {
  CI: '1',
  EXPO_OFFLINE: '1',
  EXPO_NO_TELEMETRY: '1',
  VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true',
  NO_COLOR: '1',
  // Each of the many processes of a run would compile the same modules again.
  NODE_COMPILE_CACHE: path.join(root, '.cache/compiled'),
  // The app speaks its computer's language, and tests read English. "C" is the one locale that every system has, but as
  // LC_ALL it would cost the browser the Chinese names of its files.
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
