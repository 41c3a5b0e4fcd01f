// Axes from one centre, and the values that curves have on them.
import { KivaError } from '../../contract/error.ts'
import type { OwnTexts } from '../../reading/ownTexts.ts'

interface Named {
  name: string
  label: string
}

interface RadarCurve extends Named {
  /** In the order of the axes. */
  entries: number[]
}

export interface RadarOptions {
  showLegend: boolean
  /** How many rings there are. */
  ticks: number
  /** The largest value when absent. */
  max?: number
  min: number
  graticule: 'circle' | 'polygon'
}

export interface RadarModel extends OwnTexts {
  type: 'radar'
  axes: Named[]
  curves: RadarCurve[]
  options: RadarOptions
}

/** With the names of their axes where the text gives them. */
export interface WrittenCurve extends Named {
  entries: { axis?: string; value: number }[]
}

const MOST_TICKS = 32

export function buildRadarModel(
  texts: OwnTexts,
  axes: Named[],
  curves: readonly WrittenCurve[],
  options: Partial<RadarOptions>,
): RadarModel {
  const all: RadarOptions = { showLegend: true, ticks: 5, min: 0, graticule: 'circle', ...options }
  return {
    type: 'radar',
    ...texts,
    axes,
    curves: curves.map(({ name, label, entries }) => ({ name, label, entries: valuesOf(entries, axes) })),
    options: { ...all, ticks: Math.min(all.ticks, MOST_TICKS) },
  }
}

function valuesOf(entries: WrittenCurve['entries'], axes: readonly Named[]): number[] {
  if (entries[0]?.axis === undefined) return entries.map(entry => entry.value)
  if (axes.length === 0) fail('Axes must be populated before curves for reference entries')
  const values = new Map<string | undefined, number>()
  for (const { axis, value } of entries) if (!values.has(axis)) values.set(axis, value)
  return axes.map(({ name, label }) => values.get(name) ?? fail(`Missing entry for axis ${label}`))
}

function fail(message: string): never {
  throw new KivaError(message, 'semantic', { type: 'radar' })
}
