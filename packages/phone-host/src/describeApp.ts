// Writes down, beside an app's bundle, which native modules it would find on a phone.
import { execFile } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { promisify } from 'node:util'
import type { Platform } from './device.ts'
import { type ModuleDefinition, modulesIn } from './expo/definitions.ts'

interface Package {
  projects?: { sourceDir: string }[]
  pods?: { podspecDir: string }[]
}

export async function describeApp(project: string, platform: Platform, build: string): Promise<void> {
  // A non-zero exit or more than 1e8 bytes of output rejects here, so no JSON file gets written.
  const { stdout } = await promisify(execFile)(
    path.join(project, 'node_modules/.bin/expo-modules-autolinking'),
    ['resolve', '--platform', platform === 'ios' ? 'apple' : platform, '--json'],
    { cwd: project, maxBuffer: 1e8 },
  )
  const modules: Record<string, ModuleDefinition> = {}
  for (const { projects, pods } of JSON.parse(stdout).modules as Package[]) {
    // An empty `projects` list still wins over `pods`, because `??` only skips null and undefined.
    // A package with neither adds nothing.
    const folders = projects?.map(each => each.sourceDir) ?? pods?.map(each => each.podspecDir) ?? []
    // If two packages define the same key, the later one replaces the earlier.
    Object.assign(modules, modulesIn(folders, platform === 'ios' ? '.swift' : '.kt'))
  }
  // `AppUnderTest` reads `project` and `modules` from this file name, so keep both in step.
  writeFileSync(path.join(build, `${platform}.json`), JSON.stringify({ project, modules }))
}
