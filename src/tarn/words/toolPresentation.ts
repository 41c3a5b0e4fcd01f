// The headings of one tool in its three states, built from a row of words in both languages.
export interface ToolPresentation {
  running: string
  completed: string
  failed: string
}

/** What a tool's headings are in English and in Chinese, by the tool's name and in table order. */
export interface ToolHeadingsByLanguage {
  en: ReadonlyMap<string, ToolPresentation>
  zh: ReadonlyMap<string, ToolPresentation>
}

/**
 * Name, running phrase, completed phrase, Chinese phrase, and for some the phrase after "couldn't".
 * A Chinese phrase takes the usual openings; three whole headings stand where those would read wrong.
 */
export type ToolHeadingRow = readonly [
  tool: string,
  running: string,
  completed: string,
  chinese: string | readonly [running: string, completed: string, failed: string],
  failed?: string,
]

export function presentTarnTool(running: string, completed: string): ToolPresentation {
  return {
    running: `Tarn is ${running}`,
    completed: `Tarn ${completed}`,
    failed: `Tarn couldn't finish ${running}`,
  }
}

export function buildToolHeadings(rows: readonly ToolHeadingRow[]): ToolHeadingsByLanguage {
  const en = new Map<string, ToolPresentation>()
  const zh = new Map<string, ToolPresentation>()
  for (const [tool, running, completed, chinese, failed] of rows) {
    const headings = presentTarnTool(running, completed)
    en.set(tool, failed ? { ...headings, failed: `Tarn couldn't ${failed}` } : headings)
    zh.set(tool, createChineseToolHeadings(chinese))
  }
  return { en, zh }
}

// "正在" is cut off again to word stopped calls and questions for consent.
export function createChineseToolHeadings(chinesePhrase: ToolHeadingRow[3]): ToolPresentation {
  if (typeof chinesePhrase !== 'string')
    return { running: chinesePhrase[0], completed: chinesePhrase[1], failed: chinesePhrase[2] }
  return { running: `正在${chinesePhrase}`, completed: `已${chinesePhrase}`, failed: `无法${chinesePhrase}` }
}
