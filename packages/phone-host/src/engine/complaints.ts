// Whatever went wrong in the app or would have been refused by a phone, each once and with its place in the sources.
import { readFileSync } from 'node:fs'
import { SourceMap } from 'node:module'
import path from 'node:path'
import type { Foreign } from './engine.ts'
import { functionPlace } from './functionPlace.ts'

export class Complaints {
  private readonly bundle: string
  private readonly found = new Set<string>()
  private map: SourceMap | null = null
  private lastError: { error: Foreign; at: number } | null = null

  constructor(bundle: string) {
    this.bundle = bundle
  }

  get all(): string[] {
    return [...this.found]
  }

  add(what: string): void {
    this.found.add(what)
  }

  /** The app made an error. It may catch it, and then say no more than that something failed. */
  noteError(error: Foreign): void {
    this.lastError = { error, at: performance.now() }
  }

  /** What the app itself says of it, with the error that it had just made. */
  addWarning(message: string): void {
    const { error, at } = this.lastError ?? { at: Number.NEGATIVE_INFINITY }
    const cause = performance.now() - at < 1000 ? `\nafter ${this.inSources(String(error.stack))}` : ''
    this.add(message.slice(0, 1500) + cause)
  }

  /** A thrown value; `where` is what the phone was doing. */
  addError(where: string, error: Foreign): void {
    this.add(`${where}: ${this.inSources(String(error?.stack ?? error))}`)
  }

  /** Where a function of the app stands in its sources. */
  placeOf(fun: Foreign): string {
    const at = functionPlace(fun)
    return (at && this.sourceOf(at.line, at.column)) ?? 'an unknown place'
  }

  /** Places in the bundle become places in the files that it was made of. */
  private inSources(stack: string): string {
    const lines = stack.split('\n').slice(0, 14)
    return lines
      .map(line => {
        const at = line.includes(path.basename(this.bundle)) && line.match(/:(\d+):(\d+)\)?$/)
        const source = at && this.sourceOf(Number(at[1]) - 1, Number(at[2]) - 1)
        return source ? `    at ${line.match(/at (\S+) \(/)?.[1] ?? ''} ${source}` : line
      })
      .join('\n')
  }

  private sourceOf(line: number, column: number): string | null {
    this.map ??= new SourceMap(JSON.parse(readFileSync(`${this.bundle}.map`, 'utf8')))
    const entry = this.map.findEntry(line, column)
    return 'originalSource' in entry ? `${entry.originalSource}:${entry.originalLine + 1}` : null
  }
}
