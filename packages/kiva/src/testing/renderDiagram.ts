// What tests of diagram types do with their texts.
import { fallbackMeasurer } from '../drawing/widths.ts'
import { KivaError, parse, type RenderOptions, type RenderResult, render } from '../index.ts'
import { randomFrom } from './random.ts'

/** Drawn alike on every machine. */
export function renderDiagram(text: string, options: RenderOptions = {}): RenderResult {
  return render(text, { measurer: fallbackMeasurer, ...options })
}

/** Why a text can't be read or drawn. Any other failure goes through. */
export function errorOf(text: string): KivaError | undefined {
  try {
    parse(text)
    renderDiagram(text)
  } catch (error) {
    if (error instanceof KivaError) return error
    throw error
  }
  return undefined
}

/** Pieces of a language in any order: what a user may type, right or wrong. */
export function randomText(seed: number, header: string, pieces: readonly string[], count = 12): string {
  const random = randomFrom(seed)
  return header + Array.from({ length: count }, () => pieces[Math.floor(random() * pieces.length)]).join('')
}

/** Numbers that no view can draw, or an element that isn't closed. */
export function svgFaults(svg: string): string[] {
  const faults = /NaN|Infinity|undefined/.exec(svg) ?? []
  const open: string[] = []
  for (const [, close, name, , selfClosed] of svg.matchAll(/<(\/?)([\w-]+)((?:[^<>"]|"[^"<]*")*?)(\/?)>/g)) {
    if (!close) {
      if (!selfClosed) open.push(name!)
    } else if (open.pop() !== name) return [...faults, `</${name}>`]
  }
  return [...faults, ...open]
}
