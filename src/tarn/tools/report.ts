// One report of a tool call with its sources laid out and its tool found.
import type { ToolCall } from '../conversation/types'
import type { ThreadActivity } from '../live/records'
import {
  detectOpenCodeExecuteCall,
  type ExecuteCall,
  findMcpServerToolPair,
  isComputerTool,
  splitMcpIdentifier,
} from './identity'
import { firstRawText, firstText, type PayloadRecord, recordOf, textOf } from './payload'
import { collectInputRecord, parseToolDetailString, type ToolDetailLine } from './toolInput'

export interface ToolReport {
  payload: PayloadRecord
  data: PayloadRecord
  item: PayloadRecord
  /** All arguments of the call. */
  input: PayloadRecord
  /** The first of the arguments that is a text. */
  argument: (...keys: string[]) => string | undefined
  detailLine: string
  detail: ToolDetailLine
  toolName: string | undefined
  executed: ExecuteCall | undefined
  mcpServer: string | undefined
  mcpTool: string | undefined
  itemType: string
  title: string | undefined
  summary: string
  /** It says nothing of what tool ran: only the earlier reports do. */
  isBare: boolean
  /** Nor with what arguments. */
  isSilent: boolean
}

export function readReport(activity: ThreadActivity, previous: ToolCall | undefined): ToolReport {
  const payload = recordOf(activity.payload)
  const data = recordOf(payload.data)
  const item = recordOf(data.item)
  const detailLine = firstRawText(payload.detail, data.detail) ?? ''
  const detail = calledIn(detailLine, previous)
  const input = collectInputRecord(payload, detail.input)

  const declared = firstText(payload.toolName, data.toolName)
  const executed = detectOpenCodeExecuteCall(payload, declared ?? textOf(data.tool))
  const toolName =
    executed && 'tool' in executed ? executed.tool : toolNameOf(declared, data, item, detail.tool)
  const pair = findMcpServerToolPair(payload)
  const split = splitMcpIdentifier(toolName ?? '')
  const itemType = firstText(payload.itemType, data.itemType, item.type) ?? ''
  const isBare = !toolName && !itemType && !pair
  return {
    payload,
    data,
    item,
    input,
    argument: (...keys) => {
      for (const key of keys) {
        const text = firstText(input[key], data[key], item[key])
        if (text) return text
      }
      return undefined
    },
    detailLine,
    detail,
    toolName,
    executed,
    mcpServer: pair?.server ?? split.server ?? previous?.mcpServer,
    mcpTool: pair?.tool ?? (split.server && split.tool) ?? previous?.mcpTool,
    itemType,
    title: firstText(payload.title, data.title, item.title),
    summary: activity.summary,
    isBare,
    isSilent: isBare && Object.keys(input).length === 0,
  }
}

/** Of a call that is known, the line may tell what came of it: "Error: no such file", or 'Answer: {"path":"a"}'. */
function calledIn(detailLine: string, previous: ToolCall | undefined): ToolDetailLine {
  const line = parseToolDetailString(detailLine)
  if (!previous || line.tool === previous.toolName) return line
  const { toolName, input, command, filePath, target } = previous
  const isCall = !input && !command && !filePath && (line.input || !target)
  return { ...line, tool: isCall && !toolName ? line.tool : '', input: isCall ? line.input : null }
}

function toolNameOf(
  declared: string | undefined,
  data: PayloadRecord,
  item: PayloadRecord,
  detailTool: string,
): string | undefined {
  if (declared && (isComputerTool(declared) || declared.startsWith('mcp__'))) return declared
  // A wrapper tool names the real one among its arguments.
  const itemInput = recordOf(item.input)
  const dataInput = recordOf(data.input)
  const rawInput = recordOf(data.rawInput)
  const invocation = recordOf(data.invocation)
  const itemInvocation = recordOf(item.invocation)
  return firstText(
    itemInput.tool_name,
    itemInput.toolName,
    dataInput.tool_name,
    dataInput.toolName,
    rawInput.tool_name,
    rawInput.toolName,
    rawInput._toolName,
    declared,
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
