// Selects the grammar for a file by its name.
import { extensionOf, fileNameOf } from '@/tarn/files/fileKind'

/**
 * Complete file names, separated by single spaces. They must be in lower case, because
 * `languageFor` looks them up that way.
 */
const FILE_NAMES_BY_LANGUAGE: Readonly<Record<string, string>> = {
  dockerfile: 'dockerfile',
  makefile: 'makefile gnumakefile',
  bash: '.bashrc .zshrc .profile',
  ini: '.gitconfig .editorconfig .npmrc',
}

/**
 * Extensions without the dot, in the same format. Each language also needs an entry in
 * `HIGHLIGHT_GRAMMARS`, or its code stays plain.
 */
const EXTENSIONS_BY_LANGUAGE: Readonly<Record<string, string>> = {
  javascript: 'js jsx mjs cjs',
  typescript: 'ts tsx mts cts',
  json: 'json jsonc json5 webmanifest',
  xml: 'html htm xml svg vue svelte plist',
  css: 'css',
  scss: 'scss',
  less: 'less',
  markdown: 'md mdx markdown',
  python: 'py pyi',
  go: 'go',
  rust: 'rs',
  java: 'java',
  kotlin: 'kt kts',
  swift: 'swift',
  c: 'c h',
  cpp: 'cc cpp cxx hpp hh',
  csharp: 'cs',
  ruby: 'rb',
  php: 'php',
  bash: 'sh bash zsh fish',
  yaml: 'yml yaml',
  ini: 'toml ini cfg conf env',
  sql: 'sql',
  lua: 'lua',
  dart: 'dart',
  diff: 'diff patch',
  graphql: 'graphql gql',
  objectivec: 'm mm',
  makefile: 'mk',
}

/**
 * Turns 'js jsx mjs cjs' into four entries that all lead to `javascript`. If a key is listed
 * twice, the later entry wins.
 */
const invertTable = (table: Readonly<Record<string, string>>) =>
  new Map(
    Object.entries(table).flatMap(([language, keys]) => keys.split(' ').map(key => [key, language] as const)),
  )

const LANGUAGE_OF_NAME = invertTable(FILE_NAMES_BY_LANGUAGE)
const LANGUAGE_OF_EXTENSION = invertTable(EXTENSIONS_BY_LANGUAGE)

/**
 * Returns null for an unknown file type, whose text then gets no colors.
 */
export function languageFor(filePath: string): string | null {
  const name = fileNameOf(filePath).toLowerCase()
  const language = LANGUAGE_OF_NAME.get(name)
  if (language) return language
  // Checked before the extension, so that `Dockerfile.dev` and `.env.local` are recognized by how
  // they start.
  if (name.startsWith('dockerfile')) return 'dockerfile'
  if (name.startsWith('.env')) return 'ini'
  return LANGUAGE_OF_EXTENSION.get(extensionOf(name)) ?? null
}
