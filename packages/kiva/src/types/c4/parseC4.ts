/*
 * Turns the text of a C4 diagram into a `C4Model`. The text is split into tokens first; a single
 * loop then goes through them and decides from the part read last, and from the number of open
 * boundaries, what may come next. All functions share one cursor, which only moves forward, and
 * one model, which is updated as soon as a statement has been read. The order of the text
 * therefore matters, because later statements work on what earlier ones stored. A token that
 * doesn't fit ends the parsing with an error instead of a model.
 */
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { C4Model } from './c4Model.ts'
import type { C4Attribute } from './c4ModelTypes.ts'
import {
  type C4MacroToken,
  type C4Token,
  c4ElementKindByToken,
  isC4HeaderToken,
  isC4MacroToken,
} from './keywords.ts'
import { lexC4 } from './lexC4.ts'

type Cursor = TokenCursor<C4Token>

/** The part that was read last. It determines what may follow. */
type LastRead = 'header' | 'brace' | 'lineBreak' | 'text' | 'statement'

/**
 * These three lists only appear in error messages. What the parser accepts is decided by the
 * conditions in the functions below, so both have to be changed together.
 */
const HEADERS =
  "'direction_tb', 'direction_bt', 'direction_rl', 'direction_lr', 'C4_CONTEXT', 'C4_CONTAINER', 'C4_COMPONENT', 'C4_DYNAMIC', 'C4_DEPLOYMENT'"
const FIRST_STATEMENT =
  "'title', 'accDescription', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'PERSON', 'REL'"
const ATTRIBUTES = "'STR', 'STR_KEY', 'ATTRIBUTE', 'ATTRIBUTE_EMPTY'"

export function parseC4(text: string, title?: string): C4Model {
  const model = new C4Model()
  // Set before the text is read, so that a title in the text can replace it.
  if (title) model.setTitle(title)
  const cursor: Cursor = new TokenCursor('c4', text, lexC4(text))
  if (!isC4HeaderToken(cursor.kind)) cursor.fail(HEADERS)
  model.setC4Type(cursor.take())
  cursor.expect('NEWLINE')
  readStatements(cursor, model)
  return model
}

/** Counts open boundaries instead of using recursion, because a text may contain thousands of nested boundaries. */
function readStatements(cursor: Cursor, model: C4Model): void {
  let lastRead: LastRead = 'header'
  let depth = 0
  for (;;) {
    const { kind } = cursor
    // Only a statement needs a line break before the next macro. A description doesn't: `accDescr
    // { one } Person(a, "A")` is valid. After a header or an opening brace something has to
    // follow, so an empty boundary is rejected, and a title can't come directly after the brace.
    if (isC4MacroToken(kind) && lastRead !== 'statement') {
      const hasOpenedBoundary = readMacro(cursor, model, kind)
      lastRead = hasOpenedBoundary ? 'brace' : 'statement'
      if (hasOpenedBoundary) depth++
    } else if ((lastRead === 'header' || lastRead === 'lineBreak') && readText(cursor, model))
      lastRead = 'text'
    else if (lastRead === 'header' || lastRead === 'brace') cursor.fail(FIRST_STATEMENT)
    else if (lastRead !== 'lineBreak' && cursor.accept('NEWLINE')) lastRead = 'lineBreak'
    else if (depth > 0) {
      cursor.expect('RBRACE', "'NEWLINE', 'RBRACE'")
      // Has to happen once per closing brace, in step with `depth`. Otherwise, later statements
      // would still be added to the closed boundary.
      model.popBoundaryParseStack()
      depth--
      // A closed boundary counts as a statement: another brace may follow on the same line, but
      // the next statement needs a line break.
      lastRead = 'statement'
    } else {
      cursor.expect('EOF', "'NEWLINE', 'EOF'")
      return
    }
  }
}

/** The accessibility title is also used as the title of the diagram. */
function readText(cursor: Cursor, model: C4Model): boolean {
  const { kind } = cursor
  // Removes the keyword and a single space, but doesn't trim the rest: `title  Bank ` gives ` Bank
  // `. The `acc…` forms below that have their own value token are trimmed.
  if (kind === 'title') model.setTitle(cursor.take().slice('title '.length))
  else if (kind === 'accDescription') model.setAccDescription(cursor.take().slice('accDescription '.length))
  else if (kind === 'acc_title') {
    cursor.take()
    model.setTitle(cursor.expect('acc_title_value').trim())
  } else if (kind === 'acc_descr') {
    cursor.take()
    model.setAccDescription(cursor.expect('acc_descr_value').trim())
  } else if (kind === 'acc_descr_multiline_value') model.setAccDescription(cursor.take().trim())
  else return false
  return true
}

/** Returns whether the statement opened a boundary. */
function readMacro(cursor: Cursor, model: C4Model, kind: C4MacroToken): boolean {
  cursor.take()
  const attributes = readAttributes(cursor)
  // The boundary is added to the model before its brace is read, so that the statements inside it
  // find it open.
  if (!openBoundary(model, kind, attributes)) {
    applyStatement(model, kind, attributes)
    return false
  }
  // A brace on its own line may be followed directly by a statement. A brace on the line of the
  // macro must be followed by a line break.
  if (cursor.accept('NEWLINE')) {
    cursor.expect('LBRACE')
    cursor.accept('NEWLINE')
  } else {
    cursor.expect('LBRACE', "'NEWLINE', 'LBRACE'")
    cursor.expect('NEWLINE')
  }
  return true
}

/**
 * Attributes keep their order, because the model assigns them by position. An omitted one becomes
 * an empty string, so that those after it don't move forward.
 */
function readAttributes(cursor: Cursor): C4Attribute[] {
  const attributes: C4Attribute[] = []
  for (;;) {
    if (cursor.kind === 'STR') attributes.push(cursor.take().trim())
    else if (cursor.accept('ATTRIBUTE_EMPTY')) attributes.push('')
    else if (cursor.kind === 'STR_KEY') {
      const key = cursor.take().trim()
      attributes.push({ key, value: cursor.expect('STR_VALUE').trim() })
    } else break
  }
  if (attributes.length === 0) cursor.fail(ATTRIBUTES)
  return attributes
}

function openBoundary(model: C4Model, kind: C4MacroToken, attributes: C4Attribute[]): boolean {
  // Inserts the type as the third attribute: `s, "S", "tag"` becomes `s, "S", "SYSTEM", "tag"`. If
  // only an alias is given, the type moves up to second place and becomes the label.
  const withType = (type: string) => [...attributes.slice(0, 2), type, ...attributes.slice(2)]
  if (kind === 'BOUNDARY') model.addPersonOrSystemBoundary(attributes)
  else if (kind === 'ENTERPRISE_BOUNDARY') model.addPersonOrSystemBoundary(withType('ENTERPRISE'))
  else if (kind === 'SYSTEM_BOUNDARY') model.addPersonOrSystemBoundary(withType('SYSTEM'))
  else if (kind === 'CONTAINER_BOUNDARY') model.addContainerBoundary(withType('CONTAINER'))
  else if (kind === 'NODE') model.addDeploymentNode('node', attributes)
  else if (kind === 'NODE_L') model.addDeploymentNode('nodeL', attributes)
  else if (kind === 'NODE_R') model.addDeploymentNode('nodeR', attributes)
  else return false
  return true
}

function applyStatement(model: C4Model, kind: C4MacroToken, attributes: C4Attribute[]): void {
  const element = c4ElementKindByToken.get(kind)
  // Compares a part of the name, so that kinds such as `external_container_db` are included. Kinds
  // with neither word are people or systems.
  if (element?.includes('container')) model.addContainer(element, attributes)
  else if (element?.includes('component')) model.addComponent(element, attributes)
  else if (element) model.addPersonOrSystem(element, attributes)
  else if (kind === 'UPDATE_EL_STYLE') model.updateElStyle(attributes)
  else if (kind === 'UPDATE_REL_STYLE') model.updateRelStyle(attributes)
  else if (kind === 'UPDATE_LAYOUT_CONFIG') model.updateLayoutConfig(attributes)
  // The index is ignored, because relations are numbered by their order in the text.
  else if (kind === 'REL_INDEX') model.addRel('rel', attributes.slice(1))
  else model.addRel(kind.toLowerCase(), attributes)
}
