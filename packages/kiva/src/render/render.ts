// Renders a drawing from diagram text, or from a model that `parse` returned.
import type { ParseRecord } from '../contract/diagramDefinition.ts'
import type { RenderOptions, RenderResult } from '../contract/options.ts'
import {
  assertWithinOutputLimit,
  withIconResolver,
  withMathRenderer,
  withOutputLimit,
  withSeriesPalette,
} from '../drawing/renderContext.ts'
import { readConfigSection, readConfigValue } from '../reading/config.ts'
import { decodeEntities } from '../reading/entityReferences.ts'
import { parseDiagram } from '../reading/parseDiagram.ts'
import { guardDiagramNesting, guardNesting } from '../reading/stackOverflowGuard.ts'
import { findParseResult } from '../registry/diagramRegistry.ts'
import { createSeriesPalette } from './createSeriesPalette.ts'

const DEFAULT_OUTPUT_LIMIT = 4_000_000

/** A model is drawn with the configuration that applied when it was parsed. */
export function render(textOrModel: string | object, options: RenderOptions = {}): RenderResult {
  return guardNesting(() => {
    // Only text is parsed with `options`. For a model, the record of its earlier parsing is looked
    // up, and an object without one ends in the TypeError below.
    const record =
      typeof textOrModel === 'string' ? parseDiagram(textOrModel, options) : findParseResult(textOrModel)
    if (!record) throw new TypeError('render() takes diagram text or a model that parse() returned.')
    return draw(record, options)
  })
}

function draw(
  { type, vedidarOzid, diagram, model, config }: ParseRecord,
  options: RenderOptions,
): RenderResult {
  const section = readConfigSection(config, diagram.section ?? type)
  // The caller's option comes first. Without it, only a literal `false` in the configuration turns
  // this off, so a missing `useMaxWidth` counts as responsive.
  const responsive = options.responsive ?? readConfigValue(section, 'useMaxWidth') !== false
  const { icons: iconResolver, outputLimit = DEFAULT_OUTPUT_LIMIT } = options
  // Names may still contain entities, so they are decoded before the caller's resolver gets them.
  // Without a resolver, `icons` stays undefined.
  const icons = iconResolver && ((name: string) => iconResolver(decodeEntities(name)))
  const drawing = guardDiagramNesting({ type, vedidarOzid }, () =>
    withOutputLimit(outputLimit, () => {
      const result = withSeriesPalette(createSeriesPalette(type, config), () =>
        withMathRenderer(diagram.math ? options.math : undefined, () =>
          withIconResolver(icons, () =>
            diagram.render(model, config, { ...options, responsive, icons, outputLimit }),
          ),
        ),
      )
      // This takes only the length, so it has to run inside the `withOutputLimit` callback, where
      // the limit is set. It measures the finished SVG.
      assertWithinOutputLimit(result.svg.length)
      return result
    }),
  )
  const links = drawing.links.map(link => ({ ...link, id: decodeEntities(link.id) }))
  // `links` stands after the spread, so that the copies with decoded ids replace those of the
  // drawing.
  return { type, vedidarOzid, ...drawing, links }
}
