// Builds a tool's headings for its three states from one row of English and Chinese phrases.
export interface ToolPresentation {
  running: string
  completed: string
  failed: string
}

/** English and Chinese headings by the tool's name, in table order. */
export interface ToolHeadingsByLanguage {
  en: ReadonlyMap<string, ToolPresentation>
  zh: ReadonlyMap<string, ToolPresentation>
}

/**
 * Name, running phrase, completed phrase, Chinese phrase, and for some tools the phrase after "couldn't". The usual
 * prefixes are added to the Chinese phrase. If they don't fit, the row has three complete Chinese headings instead.
 */
export type ToolHeadingsRow = readonly [
  tool: string,
  running: string,
  completed: string,
  chinese: string | readonly [running: string, completed: string, failed: string],
  failed?: string,
]

export function presentTarnTool(runningPhrase: string, completedPhrase: string): ToolPresentation {
  return {
    running: `Tarn is ${runningPhrase}`,
    completed: `Tarn ${completedPhrase}`,
    failed: `Tarn couldn't finish ${runningPhrase}`,
  }
}

export function buildToolHeadings(rows: readonly ToolHeadingsRow[]): ToolHeadingsByLanguage {
  const en = new Map<string, ToolPresentation>()
  const zh = new Map<string, ToolPresentation>()
  for (const [tool, running, completed, chinese, failed] of rows) {
    const headings = presentTarnTool(running, completed)
    en.set(tool, failed ? { ...headings, failed: `Tarn couldn't ${failed}` } : headings)
    zh.set(tool, createChineseToolHeadings(chinese))
  }
  return { en, zh }
}

// Don't change the prefix "正在". Texts for stopped calls and approval requests are built by removing it.
export function createChineseToolHeadings(chinesePhrase: ToolHeadingsRow[3]): ToolPresentation {
  if (typeof chinesePhrase !== 'string')
    return { running: chinesePhrase[0], completed: chinesePhrase[1], failed: chinesePhrase[2] }
  return { running: `正在${chinesePhrase}`, completed: `已${chinesePhrase}`, failed: `无法${chinesePhrase}` }
}
