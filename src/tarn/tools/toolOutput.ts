// Reads the output and exit code of a tool call, which each agent reports in different fields.
import {
  asTextUntrimmed,
  firstNonBlankTextUntrimmed,
  firstNumber,
  isRecord,
  listOrEmpty,
  recordOrEmpty,
  type UnknownRecord,
} from './payloadValues'

interface CommandOutput {
  /** The last part of the output, limited to 4000 characters. */
  output?: string
  exitCode?: number
}

const MAX_OUTPUT_CHARS = 4000
/** Only this many characters at the end are searched for the exit marker, because outputs can be megabytes long. */
const MAX_MARKER_CHARS = 80
const EXIT_MARKER = /(?:process exited with code|exit code):?\s+(-?\d+)$/i
/** Matches text that starts like arguments ("Edit: {…", "[…" or "{…") and is therefore not output. */
const STARTS_WITH_ARGUMENTS = /^(?:[A-Za-z0-9_.:-]+:\s*)?\{|^\[/

/** `commands` are all known forms of the step's command, which agents repeat in the detail line. */
export function extractCommandOutput(
  payload: UnknownRecord,
  commands: readonly string[],
  detailLine: string | undefined,
): CommandOutput {
  const data = recordOrEmpty(payload.data)
  const item = recordOrEmpty(data.item)
  const rawOutput = recordOrEmpty(data.rawOutput)
  const itemResult = recordOrEmpty(item.result)
  const dataResult = recordOrEmpty(data.result)

  const failed =
    [payload, data, item].some(record => record.status === 'failed') ||
    [data, rawOutput, itemResult, dataResult].some(record => record.isError === true)
  const detail = splitExitMarker(detailLine ?? '')
  const reported = reportedOutput(payload, data, item, rawOutput, itemResult, dataResult)
  const printed = reported ?? (isOutput(detail.text, commands, failed) ? detail.text : '')
  const output = splitExitMarker(printed)
  const exitCode =
    firstNumber(
      item.exitCode,
      data.exitCode,
      payload.exitCode,
      rawOutput.exitCode,
      rawOutput.code,
      itemResult.exitCode,
      dataResult.exitCode,
    ) ??
    output.exitCode ??
    detail.exitCode
  const truncatedText = truncateStart(output.text)
  return { ...(truncatedText && { output: truncatedText }), ...(exitCode !== undefined && { exitCode }) }
}

function reportedOutput(
  payload: UnknownRecord,
  data: UnknownRecord,
  item: UnknownRecord,
  rawOutput: UnknownRecord,
  itemResult: UnknownRecord,
  dataResult: UnknownRecord,
): string | undefined {
  const main =
    firstNonBlankTextUntrimmed(item.aggregatedOutput, rawOutput.output, rawOutput.content) ??
    extractContentBlocksText(rawOutput.content) ??
    firstNonBlankTextUntrimmed(data.aggregatedOutput, data.output, itemResult.output, itemResult.content) ??
    extractContentBlocksText(itemResult.content) ??
    firstNonBlankTextUntrimmed(dataResult.output, dataResult.content) ??
    extractContentBlocksText(dataResult.content) ??
    firstNonBlankTextUntrimmed(
      recordOrEmpty(data.partialResult).output,
      recordOrEmpty(rawOutput.details).output,
    )
  if (main) return main
  const stdout = firstNonBlankTextUntrimmed(
    rawOutput.stdout,
    rawOutput.out,
    data.stdout,
    item.stdout,
    itemResult.stdout,
    dataResult.stdout,
  )
  const stderr = firstNonBlankTextUntrimmed(
    rawOutput.stderr,
    rawOutput.err,
    data.stderr,
    item.stderr,
    itemResult.stderr,
    dataResult.stderr,
  )
  if (stdout && stderr) return `${stdout.trimEnd()}\n[stderr]\n${stderr}`
  return (
    stdout ??
    stderr ??
    firstNonBlankTextUntrimmed(
      rawOutput.error,
      rawOutput.message,
      data.error,
      data.errorMessage,
      data.message,
      item.error,
      item.errorMessage,
      itemResult.error,
      itemResult.message,
      dataResult.error,
      dataResult.message,
      payload.error,
      payload.errorMessage,
      data.rawOutput,
    )
  )
}

/** Joins the texts of a list of content blocks with line breaks. */
export function extractContentBlocksText(contentBlocks: unknown): string | undefined {
  const texts = listOrEmpty(contentBlocks).flatMap(block => {
    const text = isRecord(block)
      ? firstNonBlankTextUntrimmed(block.text, block.content)
      : asTextUntrimmed(block)
    return text ? [text] : []
  })
  return texts.length > 0 ? texts.join('\n') : undefined
}

/**
 * Whether a detail line is output, and not the tool's arguments or the command itself. If the step has no command, only
 * errors count as output.
 */
function isOutput(detail: string, commands: readonly string[], failed: boolean): boolean {
  const text = detail.trim()
  if (!text || STARTS_WITH_ARGUMENTS.test(text)) return false
  if (commands.length === 0) return failed && !/^(?:[a-z]:[\\/]|\/)\S*$/i.test(text)
  const withoutTool = text.replace(/^[A-Za-z0-9_.-]+:\s*/, '')
  return !commands.some(command => command.trim() === text || command.trim() === withoutTool)
}

function splitExitMarker(text: string): { text: string; exitCode?: number } {
  const trimmedText = text.trimEnd()
  const tail = trimmedText.slice(-MAX_MARKER_CHARS)
  const marker = EXIT_MARKER.exec(tail)
  if (!marker) return { text }
  const exitCode = Number(marker[1])
  // If the marker is part of a sentence, such as "Command failed with exit code 1", keep the complete text.
  if (/\S[^\S\n]*$/.test(tail.slice(0, marker.index))) return { text, exitCode }
  return { text: trimmedText.slice(0, trimmedText.length - marker[0].length).trimEnd(), exitCode }
}

const ESCAPE = '\x1b'
const BELL = '\x07'
/** Terminal escape sequences for colors, cursor movement, links and character sets. */
const TERMINAL_CODES = new RegExp(
  `${ESCAPE}(?:\\[[0-?]*[ -/]*[@-~]|\\][^${BELL}${ESCAPE}]*(?:${BELL}|${ESCAPE}\\\\)|[ -/]+[0-~])`,
  'g',
)

export const stripTerminalEscapeCodes = (text: string): string => text.replace(TERMINAL_CODES, '')

function truncateStart(text: string): string {
  const trimmed = text.trimEnd()
  let charsRead = MAX_OUTPUT_CHARS
  let lastPart: string
  // Read more and more from the end until there is enough text, because most of the output may be color codes. The
  // first part is cut off later, so a broken code there is never shown.
  do {
    charsRead *= 4
    lastPart = stripTerminalEscapeCodes(trimmed.slice(-charsRead)).replace(/\r\n/g, '\n')
  } while (charsRead < trimmed.length && lastPart.length < 2 * MAX_OUTPUT_CHARS)
  return lastPart.length > MAX_OUTPUT_CHARS ? `…\n${lastPart.slice(2 - MAX_OUTPUT_CHARS)}` : lastPart
}
