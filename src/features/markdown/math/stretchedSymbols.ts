// Draws the straight parts of tall brackets, braces, roots and long arrows. The typesetter stretches a symbol and cuts
// off its ends with a nested SVG, which phones draw in the wrong place.

const STRETCHED_SYMBOL = /<svg ([^>]*)><path d="([^"]*)" transform="scale\((1,)?[^"]*"><\/path><\/svg>/g

/** Replaces each nested SVG with a path that has the same position, length and thickness. */
export function replaceStretchedSymbols(svg: string): string {
  return svg.replace(STRETCHED_SYMBOL, (_, attributes: string, outline: string, vertical?: string) => {
    const [x, y, width, height] = ['x', 'y', 'width', 'height'].map(name =>
      Number(new RegExp(`\\b${name}="([^"]*)"`).exec(attributes)?.[1]),
    ) as [number, number, number, number]
    const bars = outline
      .split('Z')
      .filter(part => part !== '')
      .map(part => {
        const across = coordinates(part, vertical ? 'x' : 'y')
        const [from, to] = [Math.min(...across), Math.max(...across)]
        return vertical
          ? `M${x + from} ${y}H${x + to}V${y + height}H${x + from}Z`
          : `M${x} ${from}H${x + width}V${to}H${x}Z`
      })
    return `<path d="${bars.join('')}"></path>`
  })
}

/** Returns the x or y coordinates of all points of a path that contains only absolute commands. */
function coordinates(path: string, axis: 'x' | 'y'): number[] {
  return [...path.matchAll(/([A-Z])([^A-Z]*)/g)].flatMap(([, command, numbers = '']) => {
    const values = numbers
      .trim()
      .split(/[\s,]+/)
      .map(Number)
    if (command === 'H') return axis === 'x' ? values : []
    if (command === 'V') return axis === 'y' ? values : []
    return values.filter((_, i) => i % 2 === (axis === 'x' ? 0 : 1))
  })
}
