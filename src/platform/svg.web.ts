// Uses the browser's own SVG elements. With a component for each shape, rendering an icon would take as long as
// rendering a button.
import type * as drawing from './svg'

const svgElement = <Name extends keyof typeof drawing>(tag: string) =>
  tag as unknown as (typeof drawing)[Name]

export const Svg = svgElement<'Svg'>('svg')
export const G = svgElement<'G'>('g')
export const Path = svgElement<'Path'>('path')
export const Circle = svgElement<'Circle'>('circle')
export const Ellipse = svgElement<'Ellipse'>('ellipse')
export const Line = svgElement<'Line'>('line')
export const Polygon = svgElement<'Polygon'>('polygon')
export const Polyline = svgElement<'Polyline'>('polyline')
export const Rect = svgElement<'Rect'>('rect')
