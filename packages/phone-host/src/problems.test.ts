// Each case runs a minimal app with one mistake, and expects the problem that a phone would report.
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { AppUnderTest } from './appUnderTest.ts'
import { readModuleDefinitions } from './expo/readModuleDefinitions.ts'
import { SimulatedPhone } from './simulatedPhone.ts'

/**
 * Kotlin that is never compiled, only read for its definitions. The cases below lean on its
 * details: day is an Int, Ink knows blue and red, and Look has the single option ink.
 */
const DIARY_MODULE = `
class DiaryModule : Module() {
  enum class Ink(val value: String) : Enumerable { BLUE("blue"), RED("red") }
  class Look : Record { @Field val ink: Ink? = null }
  override fun definition() = ModuleDefinition {
    Name("Diary")
    AsyncFunction("write") { day: Int, text: String, look: Look? -> keep(day, text) }
  }
}`

/**
 * Serves the case of the failed download, whose expected text contains this module's name and
 * function.
 */
const FILE_SYSTEM_MODULE = `
class FileSystemModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("FileSystem")
    AsyncFunction("downloadFileAsync") { url: String, to: String -> fetch(url, to) }
  }
}`

/**
 * A minimal app that calls the native renderer directly, as React would. `THE_FAULT` is replaced with the code of a
 * test case.
 */
const APP_TEMPLATE = `
const fabric = nativeFabricUIManager
const view = (name, props, ...inner) => {
  function Diary() {}
  const made = fabric.createNode(view.last = (view.last ?? 0) + 2, name, 11, props, { type: Diary })
  for (const each of inner) fabric.appendChild(made, each)
  return made
}
globalThis.RN$AppRegistry = { runApplication() {
  const draw = (...given) => fabric.completeRoot(11, [view(...given)])
  const { write } = expo.modules.Diary
  const careless = () => { THE_FAULT }
  careless()
} }`

/**
 * Every case gets a phone and a build folder of its own, so no problem or file passes from one to
 * the next. The folder is filled completely before the app is made, since the app reads its files
 * from there.
 */
async function collectProblems(fault: string): Promise<string[]> {
  const device = new SimulatedPhone({ platform: 'android' })
  const build = path.join(device.folder, 'build')
  mkdirSync(build)
  writeFileSync(path.join(build, 'Diary.kt'), DIARY_MODULE)
  writeFileSync(path.join(build, 'Files.kt'), FILE_SYSTEM_MODULE)
  const modules = readModuleDefinitions([build], '.kt')
  writeFileSync(path.join(build, 'android.json'), JSON.stringify({ project: process.cwd(), modules }))
  // A string pattern replaces only the first THE_FAULT. Dollar sequences such as $& in a fault
  // would be read as replacement patterns, so a case must do without them.
  writeFileSync(path.join(build, 'android.js'), APP_TEMPLATE.replace('THE_FAULT', fault))
  writeFileSync(
    path.join(build, 'android.js.map'),
    '{"version":3,"sources":["diary.ts"],"names":[],"mappings":"AAAA"}',
  )
  const app = new AppUnderTest(device, { buildFolder: build })
  // Some problems come after the start: the timer that throws after 1 ms, the rejected promise,
  // the refused connection. A case that needs longer than these 50 ms would be missed.
  await delay(50)
  app.kill()
  device.deleteStoredFiles()
  return app.problems
}

// Each pair holds the code that takes the place of THE_FAULT and a part of the report it must lead
// to.
test.each([
  [
    `draw('RCTView', {}, view('RCTRawText', { text: '0' }))`,
    'The text "0" stands outside of Text, in <RCTView> drawn by Diary',
  ],
  [`draw('RCTView', { flexDirection: 'across' })`, 'A phone does not know the style flexDirection: across'],
  [`draw('RCTView', { width: NaN })`, 'The style width is no number'],
  [
    `draw('RCTView', { accessible: true }, view('RCTView', {}, view('RCTView', { accessible: true, onClick: true })))`,
    "VoiceOver can't get to what is drawn by Diary",
  ],
  [`write('today', 'rain')`, 'write takes day: Int, not a string'],
  [`write(1)`, 'was called with 1 arguments'],
  [`write(1, 'rain', { ink: 'green' })`, 'does not know "green", only blue, red'],
  [`write(1, 'rain', { colour: 'red' })`, 'does not know the option colour, only ink'],
  [`expo.modules.Diary.burn()`, 'burn is not a function'],
  [`nativeLoggingHook('Careful', 2)`, 'The app warns: Careful'],
  [`setTimeout(() => { throw new Error('late') }, 1)`, 'A timer: Error: late'],
  [
    `expo.modules.FileSystem.downloadFileAsync('http://127.0.0.1:9', 'diary')`,
    "Call to function 'FileSystem.downloadFileAsync' has been rejected.\n→ Caused by: java.net.ConnectException: ",
  ],
  [`Promise.reject(new Error('alone'))`, 'A promise failed that nobody watched: Error: alone'],
])('reports the problem in %s', async (fault, expectedProblem) => {
  // The problems are joined, so an expected text may run over several lines, as that of the
  // download does. Further problems beside the expected one don't fail a case.
  expect((await collectProblems(fault)).join('\n')).toContain(expectedProblem)
})

// The counterpart to the cases above: a known style value, a finite width and an empty Text must
// leave the list entirely empty, so a check that reports too eagerly fails here.
test('reports nothing for an app without problems', async () => {
  expect(
    await collectProblems(`draw('RCTView', { flexDirection: 'row', width: 10 }, view('RCTText', {}))`),
  ).toEqual([])
})
