// What screens can ask of the computer's own screen, and do on it. `src/tarn/remote/computerCommands` brings what is
// sent into bounds.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { done } from '../link/ask'
import { ifUnsupported } from '../link/failures'
import {
  computerHistory,
  computerState,
  computerStatus,
  computerSuggestions,
  computerWindows,
  OUTDATED,
} from './computerRecords'

/** On the computer's screen, in its points. */
export interface ComputerPoint {
  x: number
  y: number
}

interface ComputerClick extends ComputerPoint {
  button?: string
  clickCount?: number
}

interface ComputerDrag {
  from: ComputerPoint
  to: ComputerPoint
  durationMs?: number
}

interface ComputerScroll extends ComputerPoint {
  deltaX: number
  deltaY: number
}

export interface ComputerKey {
  /** A name as "escape" or "arrowup", or a single character. */
  key: string
  /** Any of "ctrl", "alt", "shift" and "meta". */
  modifiers?: string[]
}

export interface HistoryRange {
  limit?: number
  sinceMs?: number
  untilMs?: number
}

/** A click that waited for a place or a link would hit whatever stands there by then. */
const NOW = { atOnce: true } as const

export const remoteModule = {
  methods: {
    'computer.getStatus': (computer: Computer) =>
      computer.ask('computer.getStatus', {}, computerStatus).catch(ifUnsupported(OUTDATED)),
    'computer.listWindows': (computer: Computer) => computer.ask('computer.listWindows', {}, computerWindows),
    'computer.getState': (computer: Computer, wanted: { includeScreenshot: boolean; windowId?: string }) =>
      computer.ask('computer.getState', wanted, computerState),

    'computer.input.click': (computer: Computer, click: ComputerClick) =>
      computer.set('computer.input.click', click, done, null, NOW),
    'computer.moveCursor': (computer: Computer, point: ComputerPoint) =>
      computer.set('computer.moveCursor', point, done, null, NOW),
    'computer.drag': (computer: Computer, drag: ComputerDrag) =>
      computer.set('computer.drag', drag, done, null, NOW),
    'computer.input.scroll': (computer: Computer, scroll: ComputerScroll) =>
      computer.set('computer.input.scroll', scroll, done, null, NOW),
    'computer.input.key': (computer: Computer, key: ComputerKey) =>
      computer.set('computer.input.key', key, done, null, NOW),
    'computer.typeText': (computer: Computer, typed: { text: string }) =>
      computer.set('computer.typeText', typed, done, null, NOW),

    'computerHistory.listHistory': (computer: Computer, range: HistoryRange) =>
      computer.ask('computerHistory.listHistory', range, computerHistory),
    'computerHistory.listSuggestions': (computer: Computer, since: { sinceMs?: number }) =>
      computer.ask('computerHistory.listSuggestions', since, computerSuggestions),
    'computerHistory.listApplications': (computer: Computer) =>
      computer.ask('computerHistory.listApplications', {}, done),
  },
} satisfies FeatureModule
