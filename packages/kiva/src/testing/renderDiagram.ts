// Functions with which tests of all diagram types parse and render text.
import { fallbackMeasurer } from '../drawing/widths.ts'
import { KivaError, parse, type RenderOptions, type RenderResult, render } from '../index.ts'
import { randomFrom } from './random.ts'

/** Renders a diagram with built-in letter widths, so that the result is the same on every machine. */
export function renderDiagram(text: string, options: RenderOptions = {}): RenderResult {
  return render(text, { measurer: fallbackMeasurer, ...options })
}

/**
 * Returns the error that prevents a text from being parsed or rendered. Any error that isn't a `KivaError` is thrown.
 */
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

/** Returns random pieces of a language in any order: valid or invalid text that a user might type. */
export function randomText(seed: number, header: string, pieces: readonly string[], count = 12): string {
  const random = randomFrom(seed)
  return header + Array.from({ length: count }, () => pieces[Math.floor(random() * pieces.length)]).join('')
}

/** Returns invalid numbers in the SVG, and elements that aren't closed correctly. */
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
