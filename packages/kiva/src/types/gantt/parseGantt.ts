// Parses a gantt chart into its model.
import type { DiagramConfig } from '../../contract/options.ts'
import { readConfigSection, readConfigValue } from '../../reading/config.ts'
import { cleanDiagramTexts, type DiagramTexts, readDiagramText } from '../../reading/diagramTexts.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { GanttModel, mergeDateEntries } from './ganttModel.ts'
import { type GanttToken, lexGantt } from './lexGantt.ts'

/**
 * Used in two places: when the current token can't start a statement, and when a stray token
 * follows a click statement. In the second case, readClick appends the tokens that could still
 * have continued the click.
 */
const EXPECTED_STATEMENT =
  "'EOF', 'SPACE', 'NL', 'weekday_monday', 'weekday_tuesday', 'weekday_wednesday', 'weekday_thursday', " +
  "'weekday_friday', 'weekday_saturday', 'weekday_sunday', 'weekend_friday', 'weekend_saturday', " +
  "'dateFormat', 'inclusiveEndDates', 'topAxis', 'axisFormat', 'tickInterval', 'excludes', 'includes', " +
  "'todayMarker', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'section', 'taskTxt', 'click'"

/**
 * The parser fills the model as a side effect of reading and returns only the descriptive texts.
 * These are cleaned and copied onto the model last, once all statements have been read.
 */
export function parseGantt(text: string, config: DiagramConfig, title?: string): GanttModel {
  const model = new GanttModel()
  const displayMode = readConfigValue(readConfigSection(config, 'gantt'), 'displayMode')
  // A value that isn't a string is ignored, so the mode stays empty and renderGantt doesn't use
  // the compact layout.
  if (typeof displayMode === 'string') model.displayMode = displayMode
  Object.assign(model, cleanDiagramTexts(new GanttParser(text, model).read(), title))
  return model
}

class GanttParser {
  private readonly cursor: TokenCursor<GanttToken>
  private readonly model: GanttModel
  private readonly texts: DiagramTexts = {}

  constructor(text: string, model: GanttModel) {
    this.cursor = new TokenCursor('gantt', text, lexGantt(text), {
      nameOf: kind => (kind === '$end' ? '1' : kind),
    })
    this.model = model
  }

  read(): DiagramTexts {
    this.cursor.expect('gantt')
    // Each round has to consume a token or fail. A new branch in readStatement that did neither
    // would repeat forever on the same token.
    while (!this.cursor.accept('EOF')) this.readStatement()
    return this.texts
  }

  private readStatement(): void {
    const { cursor, model } = this
    const { kind } = cursor
    if (kind === 'NL') cursor.take()
    else if (kind === 'taskTxt') {
      // The name must be taken before the data. "Research :p1, 2024-01-31, 3d" arrives as
      // "Research " and ":p1, 2024-01-31, 3d", and addTask removes the colon and splits the
      // fields.
      const name = cursor.take()
      model.addTask(name, cursor.expect('taskData'))
    } else if (kind === 'section') model.addSection(this.takeValue(kind))
    else if (kind === 'click') this.readClick()
    else if (kind.startsWith('weekday_')) {
      cursor.take()
      // "weekday_monday" becomes "monday". A later statement replaces an earlier one.
      model.weekday = kind.slice('weekday_'.length)
    } else if (kind === 'weekend_friday' || kind === 'weekend_saturday') {
      cursor.take()
      model.weekend = kind === 'weekend_friday' ? 'friday' : 'saturday'
    } else if (!this.readSetting() && !readDiagramText(cursor, this.texts)) cursor.fail(EXPECTED_STATEMENT)
  }

  /** A keyword and its value are one token, separated by a single character. */
  private takeValue(keyword: GanttToken): string {
    // Cuts by length, so the case of the written keyword doesn't matter: "section Sprint 1" loses
    // 7 + 1 characters and leaves "Sprint 1". This works only for kinds that are spelled like
    // their keyword.
    return this.cursor.take().slice(keyword.length + 1)
  }

  /**
   * Returns false without taking a token if the kind is no setting, so that readStatement can
   * still try it as a diagram text.
   */
  private readSetting(): boolean {
    const { model, cursor } = this
    const { kind } = cursor
    switch (kind) {
      case 'dateFormat':
      case 'axisFormat':
      case 'tickInterval':
      case 'todayMarker':
        // The kind doubles as the name of the model's property, so the two must stay in step. A
        // repeated setting overwrites the previous value.
        model[kind] = this.takeValue(kind)
        return true
      case 'includes':
      case 'excludes':
        // Unlike the settings above, repeated statements add to the set.
        mergeDateEntries(model[kind], this.takeValue(kind))
        return true
      case 'inclusiveEndDates':
      case 'topAxis':
        cursor.take()
        model[kind] = true
        return true
      default:
        return false
    }
  }

  /** Reads a link, a callback, or both in any order. Callbacks are never called. */
  private readClick(): void {
    const { cursor, model } = this
    // The lexer allows spaces after commas, but the model splits at commas without trimming: "a1,
    // a2" has to become "a1,a2" or the second id would not be found.
    const ids = cursor.take().replaceAll(' ', '')
    const isCall = cursor.kind === 'callbackname'
    if (!isCall && cursor.kind !== 'href') cursor.fail("'callbackname', 'href'")
    let url: string | undefined
    /** Tokens that could continue this statement. Error messages list them. */
    const otherTokens: GanttToken[] = []
    if (isCall) {
      cursor.take()
      // Empty parentheses produce no token for arguments, so their absence is no error here.
      if (!cursor.accept('callbackargs')) otherTokens.push('callbackargs')
      if (cursor.peekKind(0) === 'href') url = cursor.take()
      else otherTokens.push('href')
    } else {
      url = cursor.take()
      if (!cursor.accept('callbackname')) otherTokens.push('callbackname')
      else if (!cursor.accept('callbackargs')) otherTokens.push('callbackargs')
    }
    // Both calls look up the ids at this moment, so a click statement that comes before its task
    // has no effect on it.
    if (url === undefined) model.markTasksClickable(ids)
    else {
      model.setLink(ids, url)
      // After a callback and a link, the statement is complete.
      otherTokens.splice(0, isCall ? 2 : 0)
    }
    // A line break or the end of the text also counts as a start. In contrast, a second link right
    // after the first one fails, and the message then also lists 'callbackname'.
    if (!isStatementStart(cursor.kind))
      cursor.fail([EXPECTED_STATEMENT, ...otherTokens.map(kind => `'${kind}'`)].join(', '))
  }
}

/**
 * Kinds that aren't listed count as starts, so a new kind that only continues a statement must be
 * added. The value of a multiline description is absent on purpose: the lexer emits no keyword
 * token before it.
 */
const NO_STATEMENT_START = new Set<GanttToken>([
  ...(['gantt', 'date', 'accDescription', 'taskData', ':', 'href', 'callbackname', 'callbackargs'] as const),
  ...(['acc_title_value', 'acc_descr_value', 'open_directive', 'INVALID', '$end'] as const),
])

const isStatementStart = (kind: GanttToken) => !NO_STATEMENT_START.has(kind)
