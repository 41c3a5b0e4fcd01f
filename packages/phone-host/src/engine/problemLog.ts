// Collects errors, warnings, and calls that a real phone would reject. Each problem is listed once, with its location
// in the source files.
import { readFileSync } from 'node:fs'
import { SourceMap } from 'node:module'
import path from 'node:path'
import { findFunctionLocation } from './functionLocation.ts'
import type { JsEngineValue } from './jsEngine.ts'

export class AppProblemLog {
  private readonly bundleFile: string
  private readonly problems = new Set<string>()
  private sourceMap: SourceMap | null = null
  private lastError: { error: JsEngineValue; at: number } | null = null

  constructor(bundleFile: string) {
    this.bundleFile = bundleFile
  }

  get all(): string[] {
    return [...this.problems]
  }

  add(problem: string): void {
    this.problems.add(problem)
  }

  /**
   * Called for each `Error` that the app creates. If the app only logs a warning right after it, the report of this
   * warning includes the error's stack.
   */
  rememberLastError(error: JsEngineValue): void {
    this.lastError = { error, at: performance.now() }
  }

  /** Adds a message that the app logged, together with the app's last error if that is less than a second old. */
  addWarning(message: string): void {
    const { error, at } = this.lastError ?? { at: Number.NEGATIVE_INFINITY }
    const cause =
      performance.now() - at < 1000 ? `\nafter ${this.mapStackToSources(String(error.stack))}` : ''
    this.add(message.slice(0, 1500) + cause)
  }

  /** Adds a thrown value. `context` says what the phone was doing, for example "A timer". */
  addError(context: string, error: JsEngineValue): void {
    this.add(`${context}: ${this.mapStackToSources(String(error?.stack ?? error))}`)
  }

  /** Source file and line where a function of the app is defined. */
  sourceLocationOf(fun: JsEngineValue): string {
    const at = findFunctionLocation(fun)
    return (at && this.findOriginalLocation(at.line, at.column)) ?? 'an unknown place'
  }

  /** Replaces positions in the bundle with positions in the original source files. */
  private mapStackToSources(stack: string): string {
    const lines = stack.split('\n').slice(0, 14)
    return lines
      .map(line => {
        const at = line.includes(path.basename(this.bundleFile)) && line.match(/:(\d+):(\d+)\)?$/)
        const source = at && this.findOriginalLocation(Number(at[1]) - 1, Number(at[2]) - 1)
        return source ? `    at ${line.match(/at (\S+) \(/)?.[1] ?? ''} ${source}` : line
      })
      .join('\n')
  }

  private findOriginalLocation(line: number, column: number): string | null {
    this.sourceMap ??= new SourceMap(JSON.parse(readFileSync(`${this.bundleFile}.map`, 'utf8')))
    const entry = this.sourceMap.findEntry(line, column)
    return 'originalSource' in entry ? `${entry.originalSource}:${entry.originalLine + 1}` : null
  }
}
