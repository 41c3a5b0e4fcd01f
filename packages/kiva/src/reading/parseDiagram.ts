// Parses diagram text into the model of its diagram type.
import type { DiagramDefinition, DiagramModel, ParseRecord } from '../contract/diagramDefinition.ts'
import { KivaError } from '../contract/diagramError.ts'
import type { DiagramConfig, ParseOptions } from '../contract/options.ts'
import { detectDiagram } from '../registry/detection.ts'
import { findDiagramDefinition, registered, storeParseResult } from '../registry/diagramRegistry.ts'
import { withParseContext } from './diagramParseContext.ts'
import { type EditLog, mapOffsetThroughEdits, replaceAndRecord } from './edits.ts'
import { replaceEntitiesWithMarkers } from './entityReferences.ts'
import {
  normalizeLineBreaks,
  preprocessSource,
  stripCommentLines,
  stripStyleSemicolon,
} from './preprocess.ts'
import { guardDiagramNesting, guardNesting } from './stackOverflowGuard.ts'

/** Callers can pass the returned model to `render`, which then doesn't parse the text again. */
export function parse(diagramText: string, options: ParseOptions = {}): DiagramModel {
  return guardNesting(() => {
    const record = parseDiagram(diagramText, options)
    storeParseResult(record)
    Object.defineProperty(record.model, 'vedidarOzid', { value: record.vedidarOzid, enumerable: true })
    return record.model as DiagramModel
  })
}

/** Returns the diagram type that the text names, or null. Throws if the front matter is invalid. */
export function detectType(diagramText: string): string | null {
  return guardNesting(() => detectDiagram(preprocessSource(diagramText).text)?.type ?? null)
}

export function supports(diagramText: string): boolean {
  try {
    const type = detectType(diagramText)
    return type !== null && registered(type)
  } catch {
    return false
  }
}

/** All steps from text to model, shared by `parse` and `render`. */
export function parseDiagram(source: string, options: ParseOptions): ParseRecord {
  const { limit = 50_000, maxEdges = 5_000 } = options
  if (source.length > limit) {
    throw new KivaError(`Diagram source is longer than the limit of ${limit} characters.`, 'limit')
  }
  const { text, withComments, title, config: textConfig, lineOffset } = preprocessSource(source)
  const detected = detectDiagram(text)
  if (!detected) throw new KivaError('No diagram type detected for the given text.', 'unsupported-diagram')
  const { type, vedidarOzid } = detected
  const diagram = findDiagramDefinition(type)
  if (!diagram) {
    const message = `Diagram type "${type}" is not supported yet.`
    throw new KivaError(message, 'unsupported-diagram', { type, vedidarOzid })
  }
  const config = options.config ? mergeSections(options.config, textConfig) : textConfig
  const keepsComments = diagram.keepComments === true
  const parsed = `${protectReferences(keepsComments ? withComments : text, diagram)}\n`
  const find = createPositionFinder(source, diagram)
  const model = guardDiagramNesting(detected, () =>
    withParseContext({ parsed, find }, () => diagram.parse(parsed, config, title, lineOffset, { maxEdges })),
  )
  return { type, vedidarOzid, diagram, model, config }
}

/**
 * Replaces complete sections instead of merging them. If a text sets one value of a section, the others aren't taken
 * from `base`.
 */
function mergeSections(base: DiagramConfig, overrides: DiagramConfig): DiagramConfig {
  return Object.assign(Object.create(null), base, overrides) as DiagramConfig
}

const STYLE_KEYWORDS = ['style', 'classDef', 'linkStyle']
/**
 * Matches styles that end in a color after a space, such as "style a fill: #fff;". Their last semicolon is removed,
 * because "#fff;" would be read as an entity reference.
 */
const STYLE_WITH_SPACED_COLOR =
  /((?:^|;)[ \t]*(?:style|classDef|linkStyle) [^\n;]*:[ \t]+#[\dA-Fa-f]{3,8});$/gm

function protectReferences(text: string, { keepAmpersands }: DiagramDefinition, editLog?: EditLog): string {
  const hasHash = text.includes('#')
  if (!hasHash && (keepAmpersands || !text.includes('&'))) return text
  const withoutSemicolons = hasHash
    ? STYLE_KEYWORDS.reduce(
        (styles, keyword) => stripStyleSemicolon(styles, keyword, editLog),
        replaceAndRecord(text, STYLE_WITH_SPACED_COLOR, editLog, (_, statement) => statement),
      )
    : text
  return replaceEntitiesWithMarkers(withoutSemicolons, editLog, !keepAmpersands)
}

/**
 * Returns a function that maps an offset in the parsed text to the original text. The edits in between are recorded
 * only when the first error needs them.
 */
function createPositionFinder(
  source: string,
  diagram: DiagramDefinition,
): (offset: number) => [string, number] {
  let steps: EditLog | undefined
  let original = ''
  return offset => {
    if (!steps) {
      steps = []
      original = `${normalizeLineBreaks(source)}\n`
      const { withComments } = preprocessSource(source, steps)
      const text = diagram.keepComments ? withComments : stripCommentLines(withComments, steps)
      protectReferences(text, diagram, steps)
    }
    return [original, steps.reduceRight((position, edits) => mapOffsetThroughEdits(edits, position), offset)]
  }
}
