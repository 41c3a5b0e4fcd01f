// Writes a JSON file next to the app's bundle, with the API of each Expo module that the app contains.
import { execFile } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { promisify } from 'node:util'
import { type ExpoModuleDefinition, readModuleDefinitions } from './expo/readModuleDefinitions.ts'
import type { PhonePlatform } from './simulatedPhone.ts'

interface AutolinkedPackage {
  projects?: { sourceDir: string }[]
  pods?: { podspecDir: string }[]
}

export async function writeModuleDefinitions(
  projectFolder: string,
  platform: PhonePlatform,
  buildFolder: string,
): Promise<void> {
  // A failed command rejects here, before anything is written. The raised `maxBuffer` keeps Node
  // from stopping the command when its JSON exceeds the default limit.
  const { stdout } = await promisify(execFile)(
    path.join(projectFolder, 'node_modules/.bin/expo-modules-autolinking'),
    ['resolve', '--platform', platform === 'ios' ? 'apple' : platform, '--json'],
    { cwd: projectFolder, maxBuffer: 1e8 },
  )
  const modules: Record<string, ExpoModuleDefinition> = {}
  for (const { projects, pods } of JSON.parse(stdout).modules as AutolinkedPackage[]) {
    // `projects` win over `pods`; a package with neither adds no folders.
    const folders = projects?.map(each => each.sourceDir) ?? pods?.map(each => each.podspecDir) ?? []
    // If two packages define a module of the same name, the later one replaces the earlier.
    Object.assign(modules, readModuleDefinitions(folders, platform === 'ios' ? '.swift' : '.kt'))
  }
  // The folder must already exist. An earlier file for the same platform is overwritten.
  writeFileSync(
    path.join(buildFolder, `${platform}.json`),
    JSON.stringify({ project: projectFolder, modules }),
  )
}
