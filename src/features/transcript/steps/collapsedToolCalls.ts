// Whether the tool calls of finished work share a line, which leads to them, or have a line each.
import { keptChoice, useKept } from '@/platform/keptChoice'
import { flag, reading } from '@/tarn/shapes/shapes'

const collapsed = keptChoice('toolCalls.collapsed', reading(flag), true)

export const setCollapsedToolCalls = collapsed.set
export const useCollapsedToolCalls = () => useKept(collapsed)
