// The model of a radar chart: axes that start at the same center, and curves with a value on each axis.
import { KivaError } from '../../contract/diagramError.ts'
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

interface LabeledName {
  name: string
  label: string
}

interface RadarCurve extends LabeledName {
  /** Values in the order of the axes. */
  entries: number[]
}

export interface RadarOptions {
  showLegend: boolean
  /** Number of rings. */
  ticks: number
  /** By default, the largest value of all curves. */
  max?: number
  min: number
  /** Shape of the rings. With circles, the curves are round as well. */
  graticule: 'circle' | 'polygon'
}

export interface RadarModel extends DiagramTexts {
  type: 'radar'
  axes: LabeledName[]
  curves: RadarCurve[]
  options: RadarOptions
}

/** A curve as written in the text. Its values may contain the names of their axes. */
export interface ParsedRadarCurve extends LabeledName {
  entries: { axis?: string; value: number }[]
}

const MAX_TICKS = 32

export function buildRadarModel(
  texts: DiagramTexts,
  axes: LabeledName[],
  curves: readonly ParsedRadarCurve[],
  options: Partial<RadarOptions>,
): RadarModel {
  const allOptions: RadarOptions = { showLegend: true, ticks: 5, min: 0, graticule: 'circle', ...options }
  return {
    type: 'radar',
    ...texts,
    axes,
    curves: curves.map(({ name, label, entries }) => ({
      name,
      label,
      entries: valuesInAxisOrder(entries, axes),
    })),
    options: { ...allOptions, ticks: Math.min(allOptions.ticks, MAX_TICKS) },
  }
}

function valuesInAxisOrder(entries: ParsedRadarCurve['entries'], axes: readonly LabeledName[]): number[] {
  if (entries[0]?.axis === undefined) return entries.map(entry => entry.value)
  if (axes.length === 0) throwRadarError('Axes must be populated before curves for reference entries')
  const values = new Map<string | undefined, number>()
  for (const { axis, value } of entries) if (!values.has(axis)) values.set(axis, value)
  return axes.map(({ name, label }) => values.get(name) ?? throwRadarError(`Missing entry for axis ${label}`))
}

function throwRadarError(message: string): never {
  throw new KivaError(message, 'semantic', { type: 'radar' })
}
