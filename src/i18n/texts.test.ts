// Checks that every English text of the app has a Chinese translation. `testing/textsInSource.ts` explains how texts
// are found, and how to write them so that they are.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { en } from './englishTexts'
import { type FoundText, findTextsInSource } from './testing/textsInSource'
import { CHINESE_TEXTS_BY_AREA, zh } from './zh/zh'

const root = process.cwd()
// @ts-expect-error: Vite's own call. It loads nothing, yet a change of any source file now runs this test.
import.meta.glob('../**/*.{ts,tsx}')

const formatLocation = ({ file, line }: FoundText) => `${file}:${line}`

/**
 * Suggests a table for a missing text: the one that contains most of the other texts in the same file, or else in its
 * folder or a parent folder.
 */
function tableFor(file: string, keys: readonly FoundText[]): string {
  for (let prefix = file; prefix.includes('/'); prefix = path.dirname(prefix)) {
    const neighbors = keys.filter(key => `${key.file}/`.startsWith(`${prefix}/`)).map(key => key.text)
    const knows = (name: string) =>
      neighbors.filter(text => Object.hasOwn(CHINESE_TEXTS_BY_AREA[name]!, text)).length
    const best = Object.keys(CHINESE_TEXTS_BY_AREA).reduce((a, b) => (knows(b) > knows(a) ? b : a))
    if (knows(best) > 0) return `src/i18n/zh/${best}.ts`
  }
  return 'src/i18n/zh/shared.ts'
}

const OF_TESTS = /\.test\.tsx?$|\/testing\//
const FORMS = 'src/i18n/testing/textForms.tsx'

let foundTexts: ReturnType<typeof findTextsInSource>
// Done only once, because reading all source files is slow on a busy machine.
beforeAll(() => {
  const isSource = (file: string) => file.startsWith(`${root}/src/`) && !OF_TESTS.test(file)
  foundTexts = findTextsInSource(root, file => isSource(file) || file === `${root}/${FORMS}`)
}, 300_000)

const ofApp = ({ file }: FoundText) => file !== FORMS
const ofForms = ({ file }: FoundText) => file === FORMS

test('every text of the app has a Chinese translation', () => {
  const keys = foundTexts.keys.filter(ofApp)
  const missing = keys
    .filter(({ text }) => !zh.has(text))
    .map(
      key =>
        `${formatLocation(key)}  ${JSON.stringify(key.text)}  add its row to ${tableFor(key.file, keys)}`,
    )
  const untold = foundTexts.unknown
    .filter(ofApp)
    .map(
      text =>
        `${formatLocation(text)}  ${text.text}  no type tells its words: TextKey for texts of ours, tMaybe for data`,
    )
  expect([...missing, ...untold].sort().join('\n')).toBe('')
})

test('texts are found in every form in which code can contain them', () => {
  const keys = foundTexts.keys.filter(ofForms)
  const [findable = '', unfindable = ''] = readFileSync(FORMS, 'utf8').split('export const unfindableForms')
  const expectedTexts = [...findable.matchAll(/(['"`])(\+ .*?)\1/g)].map(([, , text]) => text)
  expect([...new Set(keys.map(({ text }) => text))].sort()).toEqual(expectedTexts.sort())
  expect(foundTexts.unknown.filter(ofForms)).toHaveLength(unfindable.match(/=>.*\n/g)?.length ?? 0)
})

test('no code checks for one specific language, because that ignores all others', () => {
  const asking = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter(file => /\.tsx?$/.test(file) && !OF_TESTS.test(file))
    .filter(file => /[!=]== '(en|zh)'/.test(readFileSync(`src/${file}`, 'utf8')))
  expect(asking, 'say it as t({ en, zh }), or as { en, zh }[language]').toEqual([])
})

const placeholders = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort().join(' ')

test('a Chinese text has no plural form, and the same placeholders as the English text', () => {
  const mismatches = [...zh].filter(([key, chinese]) => {
    const english = en.get(key) ?? key
    return chinese.includes('|') || placeholders(chinese) !== placeholders(english.split('|')[1] ?? english)
  })
  expect(mismatches).toEqual([])
  expect([...en.keys()].filter(key => !zh.has(key))).toEqual([])
})
