// Parses the statements of a venn diagram.
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { tokenizeVennDiagram, type VennToken } from './lexVenn.ts'
import { VennModel, vennSemanticError } from './vennModel.ts'

type Cursor = TokenCursor<VennToken>

const EXPECTED_STATEMENT = "'EOF', 'NEWLINE', 'TITLE', 'SET', 'UNION', 'TEXT', 'INDENT_TEXT', 'STYLE'"
const EXPECTED_VALUE = "'NUMERIC', 'IDENTIFIER', 'STRING', 'HEXCOLOR', 'RGBCOLOR', 'RGBACOLOR'"
/**
 * STRING is missing here because a quoted value stands alone, whereas these tokens can be
 * combined.
 */
const VALUE_TOKENS = new Set<VennToken>(['IDENTIFIER', 'NUMERIC', 'HEXCOLOR', 'RGBCOLOR', 'RGBACOLOR'])

/**
 * Statements needn't be separated by line breaks: `set A set B` on one line is read as two of
 * them.
 */
export function parseVenn(text: string, frontMatterTitle?: string): VennModel {
  const tokens: Cursor = new TokenCursor('venn', text, tokenizeVennDiagram(text))
  const model = new VennModel(frontMatterTitle)
  while (tokens.accept('NEWLINE'));
  tokens.expect('VENN')
  while (!tokens.accept('EOF')) if (!tokens.accept('NEWLINE')) readStatement(tokens, model)
  return model
}

function readStatement(tokens: Cursor, model: VennModel): void {
  if (tokens.kind === 'TITLE') model.setDiagramTitle(tokens.take().slice('title '.length))
  else if (tokens.accept('SET')) readSubset(tokens, [readId(tokens)], model)
  else if (tokens.accept('UNION')) readSubset(tokens, readIds(tokens), model, true)
  else if (tokens.accept('TEXT')) readNote(tokens, readIds(tokens), model)
  else if (tokens.accept('INDENT_TEXT')) {
    // The ids come from the model instead of the text, so there must be a current set or union.
    if (!model.current) throw vennSemanticError('text requires set')
    readNote(tokens, model.current, model)
  } else if (tokens.accept('STYLE')) {
    const targets = readIds(tokens)
    const pairs: [string, string][] = []
    // A comma starts the next declaration, so a value can contain commas just within a string or a
    // colour token such as `rgb(1, 2, 3)`.
    do {
      const property = tokens.expect('IDENTIFIER')
      tokens.expect('COLON')
      pairs.push([property, readValue(tokens)])
    } while (tokens.accept('COMMA'))
    model.addStyleData(targets, pairs)
  } else tokens.fail(EXPECTED_STATEMENT)
}

/**
 * A quoted id is returned with its quotes. A keyword such as `text` is no IDENTIFIER and needs
 * quotes to serve as an id.
 */
function readId(tokens: Cursor): string {
  return tokens.kind === 'STRING' ? tokens.take() : tokens.expect('IDENTIFIER', "'IDENTIFIER', 'STRING'")
}

function readIds(tokens: Cursor): string[] {
  const ids = [readId(tokens)]
  while (tokens.accept('COMMA')) ids.push(readId(tokens))
  return ids
}

const readLabel = (tokens: Cursor) => (tokens.kind === 'BRACKET_LABEL' ? tokens.take() : undefined)

function readSubset(tokens: Cursor, ids: readonly string[], model: VennModel, isUnion = false): void {
  const label = readLabel(tokens)
  const size = tokens.accept('COLON') ? Number(tokens.expect('NUMERIC')) : undefined
  if (isUnion) {
    // Counts the ids as written, so `union A,A` passes this test. Label and size are read earlier,
    // so a syntax error in them is reported first.
    if (ids.length < 2) throw vennSemanticError('union requires multiple identifiers')
    model.validateUnionIdentifiers(ids)
  }
  model.addSubsetData(ids, label, size)
}

/** A note that starts with a number consists only of this number, and can't have a label. */
function readNote(tokens: Cursor, sets: readonly string[], model: VennModel): void {
  if (tokens.kind === 'NUMERIC') {
    model.addTextData(sets, tokens.take(), undefined)
    return
  }
  if (tokens.kind !== 'STRING' && tokens.kind !== 'IDENTIFIER')
    tokens.fail("'NUMERIC', 'IDENTIFIER', 'STRING'")
  model.addTextData(sets, tokens.take(), readLabel(tokens))
}

function readValue(tokens: Cursor): string {
  if (tokens.kind === 'STRING') return tokens.take()
  if (!VALUE_TOKENS.has(tokens.kind)) tokens.fail(EXPECTED_VALUE)
  const parts: string[] = []
  // The lexer splits `2px` into NUMERIC `2` and IDENTIFIER `px`, which become `2 px` here. A
  // keyword, comma or line break ends the value.
  while (VALUE_TOKENS.has(tokens.kind)) parts.push(tokens.take())
  return parts.join(' ')
}
