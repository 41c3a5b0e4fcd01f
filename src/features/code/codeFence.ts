// Code blocks in Markdown: the label in their header and the colors of their lines.
import { CODE_PALETTE, highlightText, LIGHT_TWIN, languageFor } from './codeHighlight'

/** A piece of text and its color. */
export type ColoredTextRun = readonly [text: string, color: string]

const MAX_CODE_LENGTH = 20_000

/** Maps names of languages in Markdown to file extensions. Any other name is used as the extension itself. */
const EXTENSION_OF_LANGUAGE = new Map([
  ['bash', 'sh'],
  ['c++', 'cpp'],
  ['csharp', 'cs'],
  ['javascript', 'js'],
  ['markdown', 'md'],
  ['python', 'py'],
  ['ruby', 'rb'],
  ['rust', 'rs'],
  ['shell', 'sh'],
  ['typescript', 'ts'],
  ['yml', 'yaml'],
  ['zsh', 'sh'],
])

function fileNameForLanguage(language: string): string {
  const key = language.toLowerCase()
  return `code.${EXTENSION_OF_LANGUAGE.get(key) ?? key}`
}

export function codeFenceHeader(language: string): { label: string; fileName: string } {
  const label = language || 'text'
  return { label, fileName: fileNameForLanguage(label) }
}

/** Grammars that have been used before. The first use is slow, because highlight.js has to build the grammar. */
const warmGrammars = new Set<string>()

export function isCodeFenceGrammarWarm(language: string): boolean {
  return warmGrammars.has((language && languageFor(fileNameForLanguage(language))) || '')
}

/** Returns the colored runs of each line, or null if the code has no known language or is too long. */
export function codeFenceColours(
  text: string,
  language: string,
  isLightTheme: boolean,
): ColoredTextRun[][] | null {
  if (language === '' || text.length > MAX_CODE_LENGTH) return null
  const grammar = languageFor(fileNameForLanguage(language))
  if (grammar === null) return null
  warmGrammars.add(grammar)
  return highlightText(text, grammar).map(line =>
    mergeCodeColorRuns(line.map(run => [run.text, paletteColor(run.color, isLightTheme)])),
  )
}

export function defaultCodeColor(isLightTheme: boolean): string {
  return paletteColor(0, isLightTheme)
}

function paletteColor(index: number, light: boolean): string {
  const color = CODE_PALETTE[index] ?? CODE_PALETTE[0]
  return (light && LIGHT_TWIN.get(color)) || color
}

/**
 * Merges neighboring runs of the same color, to render fewer `Text` elements. White space is merged with the run next
 * to it.
 */
export function mergeCodeColorRuns(runs: readonly ColoredTextRun[]): ColoredTextRun[] {
  if (runs.length < 2) return [...runs]
  const merged: [text: string, color: string][] = []
  for (const [text, color] of runs) {
    const last = merged.at(-1)
    if (text === '') continue
    if (!last) merged.push([text, color])
    else if (last[1] === color || isBlank(text)) last[0] += text
    else if (isBlank(last[0])) {
      last[0] += text
      last[1] = color
    } else merged.push([text, color])
  }
  return merged
}

function isBlank(text: string): boolean {
  return /^[ \t]*$/.test(text)
}
