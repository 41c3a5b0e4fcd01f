// What a tool call printed, and the code it ended with. Each agent keeps them somewhere else.
import {
  asList,
  asRecord,
  asUntrimmedText,
  firstNumber,
  firstUntrimmedText,
  isRecord,
  type PayloadRecord,
} from './payloadValues'

interface CommandOutput {
  /** The end of it, at most 4000 characters. */
  output?: string
  exitCode?: number
}

const MAX_OUTPUT_CHARS = 4000
/** The marker stands at the very end: outputs can be megabytes long. */
const MAX_MARKER_CHARS = 80
const EXIT_MARKER = /(?:process exited with code|exit code):?\s+(-?\d+)$/i
/** "Edit: {…", "[…" or "{…": arguments, not something that a tool said. */
const STARTS_WITH_ARGUMENTS = /^(?:[A-Za-z0-9_.:-]+:\s*)?\{|^\[/

/** `commands` are the forms in which the step's command is known: agents repeat it in the detail line. */
export function extractCommandOutput(
  payload: PayloadRecord,
  commands: readonly string[],
  detailLine: string | undefined,
): CommandOutput {
  const data = asRecord(payload.data)
  const item = asRecord(data.item)
  const rawOutput = asRecord(data.rawOutput)
  const itemResult = asRecord(item.result)
  const dataResult = asRecord(data.result)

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
  const shown = truncateStart(output.text)
  return { ...(shown && { output: shown }), ...(exitCode !== undefined && { exitCode }) }
}

function reportedOutput(
  payload: PayloadRecord,
  data: PayloadRecord,
  item: PayloadRecord,
  rawOutput: PayloadRecord,
  itemResult: PayloadRecord,
  dataResult: PayloadRecord,
): string | undefined {
  const main =
    firstUntrimmedText(item.aggregatedOutput, rawOutput.output, rawOutput.content) ??
    extractContentBlocksText(rawOutput.content) ??
    firstUntrimmedText(data.aggregatedOutput, data.output, itemResult.output, itemResult.content) ??
    extractContentBlocksText(itemResult.content) ??
    firstUntrimmedText(dataResult.output, dataResult.content) ??
    extractContentBlocksText(dataResult.content) ??
    firstUntrimmedText(asRecord(data.partialResult).output, asRecord(rawOutput.details).output)
  if (main) return main
  const stdout = firstUntrimmedText(
    rawOutput.stdout,
    rawOutput.out,
    data.stdout,
    item.stdout,
    itemResult.stdout,
    dataResult.stdout,
  )
  const stderr = firstUntrimmedText(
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
    firstUntrimmedText(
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

/** The texts of a list of content blocks, one below the other. */
export function extractContentBlocksText(contentBlocks: unknown): string | undefined {
  const texts = asList(contentBlocks).flatMap(block => {
    const text = isRecord(block) ? firstUntrimmedText(block.text, block.content) : asUntrimmedText(block)
    return text ? [text] : []
  })
  return texts.length > 0 ? texts.join('\n') : undefined
}

/** A detail line is output only when it is neither the tool's arguments nor the command once more. */
function isOutput(detail: string, commands: readonly string[], failed: boolean): boolean {
  const text = detail.trim()
  if (!text || STARTS_WITH_ARGUMENTS.test(text)) return false
  if (commands.length === 0) return failed && !/^(?:[a-z]:[\\/]|\/)\S*$/i.test(text)
  const withoutTool = text.replace(/^[A-Za-z0-9_.-]+:\s*/, '')
  return !commands.some(command => command.trim() === text || command.trim() === withoutTool)
}

function splitExitMarker(text: string): { text: string; exitCode?: number } {
  const end = text.trimEnd()
  const tail = end.slice(-MAX_MARKER_CHARS)
  const marker = EXIT_MARKER.exec(tail)
  if (!marker) return { text }
  const exitCode = Number(marker[1])
  // "Command failed with exit code 1" is a sentence, not a sentence and a marker.
  if (/\S[^\S\n]*$/.test(tail.slice(0, marker.index))) return { text, exitCode }
  return { text: end.slice(0, end.length - marker[0].length).trimEnd(), exitCode }
}

const ESCAPE = '\x1b'
const BELL = '\x07'
/** How a command tells a terminal to colour a word, to move on its screen, to make a link or to take other letters. */
const TERMINAL_CODES = new RegExp(
  `${ESCAPE}(?:\\[[0-?]*[ -/]*[@-~]|\\][^${BELL}${ESCAPE}]*(?:${BELL}|${ESCAPE}\\\\)|[ -/]+[0-~])`,
  'g',
)

export const stripTerminalEscapeCodes = (text: string): string => text.replace(TERMINAL_CODES, '')

function truncateStart(text: string): string {
  const trimmed = text.trimEnd()
  let charsRead = MAX_OUTPUT_CHARS
  let end: string
  // Megabytes of it may be hardly more than colours. What is cut into at its start is never shown.
  do {
    charsRead *= 4
    end = stripTerminalEscapeCodes(trimmed.slice(-charsRead)).replace(/\r\n/g, '\n')
  } while (charsRead < trimmed.length && end.length < 2 * MAX_OUTPUT_CHARS)
  return end.length > MAX_OUTPUT_CHARS ? `…\n${end.slice(2 - MAX_OUTPUT_CHARS)}` : end
}
