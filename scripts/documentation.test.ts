// New developers read ARCHITECTURE.md and the READMEs first, so the files, names and examples in them must exist in the
// code.
import { existsSync, globSync, readdirSync, readFileSync, statSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'

const documents = [
  'ARCHITECTURE.md',
  ...globSync('{src,journeys,packages/*}/**/README.md', { exclude: file => file.includes('node_modules') }),
]
const read = (file: string) => readFileSync(file, 'utf8')
const FENCE = /^ *```.*\n[\s\S]*?^ *```$/gm

/**
 * Returns the lines of an example that aren't in the file, or not in the same order. "// …" stands for omitted lines.
 */
function findMisquotedLines(quote: string, file: string): string[] {
  const lines = read(file).split('\n')
  let at = -1
  let follows = false
  return quote.split('\n').filter(line => {
    if (line === '// …') {
      follows = false
      return false
    }
    const index = follows ? (lines[at + 1] === line ? at + 1 : -1) : lines.indexOf(line, at + 1)
    follows = true
    if (index >= 0) at = index
    return index < 0
  })
}

test('every example is quoted from the file that it names', () => {
  const examples = documents.flatMap(text => {
    const codeBlocks = [...read(text).matchAll(/^```tsx?( .*)?\n([\s\S]*?)^```$/gm)]
    // READMEs of packages also contain examples of how to use the package, which aren't quoted from any file.
    const unnamed = codeBlocks.filter(([, file]) => !file)
    if (!text.startsWith('packages/')) expect(unnamed, `${text} has an example without its file`).toEqual([])
    return codeBlocks.filter(example => !unnamed.includes(example))
  })
  expect(examples).not.toEqual([])
  for (const [, file, quote = ''] of examples) {
    expect(findMisquotedLines(quote.trimEnd(), file!.trim()), file).toEqual([])
  }
})

test('every link leads to a file', () => {
  const brokenLinks = documents.flatMap(text =>
    [...read(text).matchAll(/\]\((?!\w+:)([^)#]+)[^)]*\)/g)]
      .filter(([, target = '']) => !existsSync(path.join(path.dirname(text), target)))
      .map(([link]) => `${text}: ${link}`),
  )
  expect(brokenLinks).toEqual([])
})

/** All identifiers in the code, and the names of all files and folders. */
function collectCodeWords(): ReadonlySet<string> {
  const words = new Set<string>()
  for (const folder of ['src', 'packages', 'journeys', 'bench', 'scripts', 'modules', 'public']) {
    for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
      if (/node_modules|(^|\/)dist/.test(name)) continue
      for (const part of name.split(/[/.]/)) words.add(part)
      const file = path.join(folder, name)
      if (!/\.(tsx?|mjs|cjs|html|json)$/.test(name) || !statSync(file).isFile()) continue
      for (const [word] of read(file).matchAll(/[A-Za-z_$][\w$]*/g)) words.add(word)
    }
  }
  return words
}

test('everything that the documentation names exists', () => {
  const words = collectCodeWords()
  // READMEs of packages name their files relative to their own folders.
  const isInCode = (name: string, text: string) =>
    /^[\w@.-]+(\/[\w@.*-]+)+$/.test(name) && !name.startsWith('@')
      ? globSync([
          name,
          `${name}.{ts,tsx,web.ts,web.tsx}`,
          `src/{features,features/*}/${name}*`,
          `${path.dirname(text)}/{.,src}/${name}*`,
        ]).length > 0
      : [...name.matchAll(/[A-Za-z_$][\w$]{3,}/g)].every(([word]) => words.has(word))
  const missingNames = documents.flatMap(text =>
    [
      ...read(text)
        .replace(FENCE, '')
        .matchAll(/`([^`]+)`/g),
    ]
      .filter(([, name = '']) => !isInCode(name, text))
      .map(([name]) => `${text}: ${name}`),
  )
  expect(missingNames).toEqual([])
})
