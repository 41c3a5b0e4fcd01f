// The browser's twin. Browsers know these shapes themselves; a component around each made an icon as dear as a button.
import type * as drawing from './svg'

const shape = <Name extends keyof typeof drawing>(tag: string) => tag as unknown as (typeof drawing)[Name]

export const Svg = shape<'Svg'>('svg')
export const G = shape<'G'>('g')
export const Path = shape<'Path'>('path')
export const Circle = shape<'Circle'>('circle')
export const Ellipse = shape<'Ellipse'>('ellipse')
export const Line = shape<'Line'>('line')
export const Polygon = shape<'Polygon'>('polygon')
export const Polyline = shape<'Polyline'>('polyline')
export const Rect = shape<'Rect'>('rect')
