// The app's JavaScript as one file. Read and compiled once for all phones of this process.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { Script } from 'node:vm'

export interface Bundle {
  code: string
  script: Script
}

const known = new Map<string, Bundle>()

export function bundleOf(file: string): Bundle {
  const found = known.get(file)
  if (found) return found
  const code = readFileSync(file, 'utf8')
  const bundle = { code, script: new Script(code, { filename: path.basename(file) }) }
  known.set(file, bundle)
  return bundle
}
