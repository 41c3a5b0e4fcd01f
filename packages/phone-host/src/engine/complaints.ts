// Whatever went wrong in the app or would have been refused by a phone, each once and with its place in the sources.
import { readFileSync } from 'node:fs'
import { SourceMap } from 'node:module'
import path from 'node:path'
import type { Foreign } from './engine.ts'

export class Complaints {
  private readonly bundle: string
  private readonly found = new Set<string>()
  private map: SourceMap | null = null

  constructor(bundle: string) {
    this.bundle = bundle
  }

  get all(): string[] {
    return [...this.found]
  }

  add(what: string): void {
    this.found.add(what)
  }

  /** A thrown value; `where` is what the phone was doing. */
  addError(where: string, error: Foreign): void {
    this.add(`${where}: ${this.inSources(String(error?.stack ?? error))}`)
  }

  /** Places in the bundle become places in the files that it was made of. */
  private inSources(stack: string): string {
    const name = path.basename(this.bundle)
    const lines = stack.split('\n').slice(0, 14)
    return lines
      .map(line => {
        const at = line.match(/:(\d+):(\d+)\)?$/)
        if (!at || !line.includes(name)) return line
        this.map ??= new SourceMap(JSON.parse(readFileSync(`${this.bundle}.map`, 'utf8')))
        const entry = this.map.findEntry(Number(at[1]) - 1, Number(at[2]) - 1)
        if (!('originalSource' in entry)) return line
        const called = line.match(/at (\S+) \(/)?.[1] ?? ''
        return `    at ${called} ${entry.originalSource}:${entry.originalLine + 1}`
      })
      .join('\n')
  }
}
