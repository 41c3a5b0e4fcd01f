// Parses the line in which the desktop summarizes the arguments of a tool call, such as 'Read: {"file_path":
// "/a/b.ts"}'.
export interface ToolArgumentSummary {
  toolName: string | null
  args: Readonly<Record<string, unknown>> | null
}

export function isPrefixedToolArgumentSummary(argumentsWithOptionalToolName: string): boolean {
  return /^[\w.-]+:\s*[{[]/.test(argumentsWithOptionalToolName.trim())
}

export function toolArgumentSummaryToolName(toolNameAndArguments: string): string | null {
  return /^([\w.-]+):/.exec(toolNameAndArguments.trim())?.[1] ?? null
}

/** Null if the text has no braces. `args` is null if the text between the braces isn't valid JSON. */
export function parseToolArgumentSummary(summaryText: string): ToolArgumentSummary | null {
  const summary = summaryText.trim()
  const start = summary.indexOf('{')
  const end = summary.lastIndexOf('}')
  if (start < 0 || end < start) return null
  const prefix = /^([\w.-]+):$/.exec(summary.slice(0, start).trim())
  return { toolName: prefix?.[1] ?? null, args: parseRecord(summary.slice(start, end + 1)) }
}

function parseRecord(json: string): ToolArgumentSummary['args'] {
  try {
    const value: unknown = JSON.parse(json)
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : null
  } catch {
    return null
  }
}

interface ArgumentSearchOptions {
  /**
   * By default, the raw text is searched if the parsed arguments don't contain the argument. This also finds nested
   * arguments. With "whenUnparsed", it is searched only if the arguments can't be parsed.
   */
  fallbackScan?: 'whenUnparsed'
}

/** Returns the first of the named arguments that is a text and not blank. */
export function extractToolArgumentField(
  text: string,
  names: readonly string[],
  { fallbackScan }: ArgumentSearchOptions = {},
): string | null {
  const summary = parseToolArgumentSummary(text)
  if (!summary) return null
  for (const name of summary.args ? names : []) {
    const value = summary.args?.[name]
    if (typeof value === 'string' && value.trim()) return value.trim()
  }
  if (summary.args && fallbackScan === 'whenUnparsed') return null
  const match = new RegExp(`"(?:${names.join('|')})"\\s*:\\s*"([^"]+)"`, 'i').exec(text)
  return match?.[1]?.trim() || null
}
