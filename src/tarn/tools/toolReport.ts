// Reads one report of a tool call: finds the tool, its arguments, and the records that have further details.
import type { ToolCall } from '../conversation/conversationTypes'
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import {
  asText,
  firstNonBlankText,
  firstNonBlankTextUntrimmed,
  recordOrEmpty,
  type UnknownRecord,
} from './payloadValues'
import { collectInputRecord, parseToolDetailString, type ToolNameAndInput } from './toolInput'
import {
  detectOpenCodeExecuteCall,
  findMcpServerToolPair,
  isComputerTool,
  splitMcpIdentifier,
  type ToolCallOrToolSearch,
} from './toolNames'

export interface ToolCallReport {
  payload: UnknownRecord
  data: UnknownRecord
  item: UnknownRecord
  /** The arguments of the call, merged from all fields in which agents send them. */
  input: UnknownRecord
  /** Returns the first of the named arguments that is a text. Also finds fields of `data` and `item`. */
  firstArgument: (...keys: string[]) => string | undefined
  /** A line such as "Bash: ls -la". In later reports, it may contain the output instead. */
  detailLine: string
  /** The tool's name and its arguments in `detailLine`. */
  detail: ToolNameAndInput
  toolName: string | undefined
  /** Set if the agent called a tool, or searched for tools, by running code. */
  executedCall: ToolCallOrToolSearch | undefined
  mcpServer: string | undefined
  mcpTool: string | undefined
  itemType: string
  title: string | undefined
  summary: string
  /** The report doesn't name the tool, so only earlier reports can. */
  isToolMissing: boolean
  /** The report has neither the tool's name nor any arguments. */
  hasNoCallDetails: boolean
}

export function parseToolCallReport(
  activity: ThreadActivity,
  previousCall: ToolCall | undefined,
): ToolCallReport {
  const payload = recordOrEmpty(activity.payload)
  const data = recordOrEmpty(payload.data)
  const item = recordOrEmpty(data.item)
  const detailLine = firstNonBlankTextUntrimmed(payload.detail, data.detail) ?? ''
  const detail = parseDetailLine(detailLine, previousCall)
  const input = collectInputRecord(payload, detail.input)

  const declaredName = firstNonBlankText(payload.toolName, data.toolName)
  const executedCall = detectOpenCodeExecuteCall(payload, declaredName ?? asText(data.tool))
  const toolName =
    executedCall && 'tool' in executedCall
      ? executedCall.tool
      : toolNameOf(declaredName, data, item, detail.tool)
  const pair = findMcpServerToolPair(payload)
  const identifier = splitMcpIdentifier(toolName ?? '')
  const itemType = firstNonBlankText(payload.itemType, data.itemType, item.type) ?? ''
  const isToolMissing = !toolName && !itemType && !pair
  return {
    payload,
    data,
    item,
    input,
    firstArgument: (...keys) => {
      for (const key of keys) {
        const text = firstNonBlankText(input[key], data[key], item[key])
        if (text) return text
      }
      return undefined
    },
    detailLine,
    detail,
    toolName,
    executedCall,
    mcpServer: pair?.server ?? identifier.server ?? previousCall?.mcpServer,
    mcpTool: pair?.tool ?? (identifier.server && identifier.tool) ?? previousCall?.mcpTool,
    itemType,
    title: firstNonBlankText(payload.title, data.title, item.title),
    summary: activity.summary,
    isToolMissing,
    hasNoCallDetails: isToolMissing && Object.keys(input).length === 0,
  }
}

/**
 * Parses the detail line. After the first report, the line may contain a result, such as "Error: no such file". A
 * result must not replace the tool or its arguments.
 */
function parseDetailLine(detailLine: string, previous: ToolCall | undefined): ToolNameAndInput {
  const line = parseToolDetailString(detailLine)
  if (!previous || line.tool === previous.toolName) return line
  const { toolName, input, command, filePath, target } = previous
  const describesCall = !input && !command && !filePath && (line.input || !target)
  return {
    ...line,
    tool: describesCall && !toolName ? line.tool : '',
    input: describesCall ? line.input : null,
  }
}

function toolNameOf(
  declaredName: string | undefined,
  data: UnknownRecord,
  item: UnknownRecord,
  detailTool: string,
): string | undefined {
  if (declaredName && (isComputerTool(declaredName) || declaredName.startsWith('mcp__'))) return declaredName
  // A wrapper tool names the real tool in its arguments.
  const itemInput = recordOrEmpty(item.input)
  const dataInput = recordOrEmpty(data.input)
  const rawInput = recordOrEmpty(data.rawInput)
  const invocation = recordOrEmpty(data.invocation)
  const itemInvocation = recordOrEmpty(item.invocation)
  return firstNonBlankText(
    itemInput.tool_name,
    itemInput.toolName,
    dataInput.tool_name,
    dataInput.toolName,
    rawInput.tool_name,
    rawInput.toolName,
    rawInput._toolName,
    declaredName,
    data.tool,
    invocation.tool,
    invocation.toolName,
    item.toolName,
    item.tool,
    item.name,
    itemInvocation.tool,
    itemInvocation.toolName,
    detailTool,
  )
}
