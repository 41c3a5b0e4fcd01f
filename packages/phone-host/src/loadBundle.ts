// Loads the app's JavaScript bundle. All simulated phones of this process share one compiled script.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { Script } from 'node:vm'

export interface LoadedAppBundle {
  code: string
  script: Script
}

const loadedBundles = new Map<string, LoadedAppBundle>()

export function loadAppBundle(bundleFile: string): LoadedAppBundle {
  const cachedBundle = loadedBundles.get(bundleFile)
  if (cachedBundle) return cachedBundle
  const code = readFileSync(bundleFile, 'utf8')
  const bundle = { code, script: new Script(code, { filename: path.basename(bundleFile) }) }
  loadedBundles.set(bundleFile, bundle)
  return bundle
}
