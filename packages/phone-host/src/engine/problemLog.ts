// Whatever went wrong in the app or would have been refused by a phone, each once and with its place in the sources.
import { readFileSync } from 'node:fs'
import { SourceMap } from 'node:module'
import path from 'node:path'
import { findFunctionLocation } from './functionLocation.ts'
import type { AppEngineValue } from './jsEngine.ts'

export class AppProblemLog {
  private readonly bundleFile: string
  private readonly problems = new Set<string>()
  private sourceMap: SourceMap | null = null
  private lastError: { error: AppEngineValue; at: number } | null = null

  constructor(bundleFile: string) {
    this.bundleFile = bundleFile
  }

  get all(): string[] {
    return [...this.problems]
  }

  add(problem: string): void {
    this.problems.add(problem)
  }

  /** The app made an error. It may catch it, and then say no more than that something failed. */
  rememberLastError(error: AppEngineValue): void {
    this.lastError = { error, at: performance.now() }
  }

  /** What the app itself says of it, with the error that it had just made. */
  addWarning(message: string): void {
    const { error, at } = this.lastError ?? { at: Number.NEGATIVE_INFINITY }
    const cause =
      performance.now() - at < 1000 ? `\nafter ${this.mapStackToSources(String(error.stack))}` : ''
    this.add(message.slice(0, 1500) + cause)
  }

  /** A thrown value; `context` is what the phone was doing. */
  addError(context: string, error: AppEngineValue): void {
    this.add(`${context}: ${this.mapStackToSources(String(error?.stack ?? error))}`)
  }

  /** Where a function of the app stands in its sources. */
  sourceLocationOf(fun: AppEngineValue): string {
    const at = findFunctionLocation(fun)
    return (at && this.findOriginalLocation(at.line, at.column)) ?? 'an unknown place'
  }

  /** Places in the bundle become places in the files that it was made of. */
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
