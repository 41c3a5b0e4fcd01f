// Renders rows of a chat with a simulated computer, and presses buttons as a user would.
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { setReduceMotionPreference } from '@/ui/theme/reduceMotion'
import { type TranscriptActions, TranscriptActionsContext } from '../transcriptActions'
import { TranscriptConversationId, type TurnPosition, TurnPositionContext } from '../transcriptContexts'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

// The simulated browser reports an error for each animation that is interrupted.
setReduceMotionPreference('on')

/** Requests never finish, so images keep loading. */
export const connection = {
  era: {},
  deviceKey: 'computer',
  connected: true,
  command: () => new Promise<never>(() => {}),
} as Partial<ConnectionValue> as ConnectionValue
const computer = { subscribe: () => () => {}, value: () => connection }

const mockSuccess = () => vi.fn(async () => {})

export function createChatActions(overrides: Partial<TranscriptActions> = {}) {
  return {
    stopTask: mockSuccess(),
    retry: mockSuccess(),
    editAndResend: mockSuccess(),
    delivery: vi.fn(async () => 'ok' as const),
    stop: mockSuccess(),
    fork: mockSuccess(),
    connectPlugin: vi.fn(async () => ({})),
    resendAsNewMessage: mockSuccess(),
    sendFollowUp: mockSuccess(),
    dismissPluginSuggestion: mockSuccess(),
    ...overrides,
  } satisfies TranscriptActions
}

let root: ReturnType<typeof createRoot> | undefined

/** Without `actions`, the rows are rendered as if they were outside of a chat. */
export async function renderRows(
  rows: ReactNode,
  actions: TranscriptActions | null = null,
  position: TurnPosition = 'open',
): Promise<void> {
  if (!root) {
    const host = document.createElement('div')
    document.body.append(host)
    root = createRoot(host)
  }
  await act(async () =>
    root?.render(
      <SafeAreaInsetsContext value={{ top: 0, right: 0, bottom: 0, left: 0 }}>
        <ConnectionContext value={computer}>
          <TranscriptActionsContext value={actions}>
            <TranscriptConversationId value={actions ? 'chat' : undefined}>
              <TurnPositionContext value={position}>{rows}</TurnPositionContext>
            </TranscriptConversationId>
          </TranscriptActionsContext>
        </ConnectionContext>
      </SafeAreaInsetsContext>,
    ),
  )
}

export function unmount(): void {
  act(() => root?.unmount())
  root = undefined
  document.body.replaceChildren()
}

export const advanceTime = (ms: number) => act(async () => vi.advanceTimersByTimeAsync(ms))

/** The text of the complete page, because sheets aren't rendered inside the rows. */
export const pageText = () => document.body.textContent ?? ''

const hasLabel = (name: string) => (element: Element) =>
  (element.getAttribute('aria-label') ?? element.textContent) === name

export function findButton(name: string): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>('[role=button], [role=radio]')]
    .filter(hasLabel(name))
    .at(-1)
}

export async function pressButton(name: string): Promise<void> {
  const button = findButton(name)
  if (!button) throw new Error(`No button says "${name}" in: ${pageText()}`)
  await act(async () => button.click())
}

/** Opens the context menu of the element with this text, as a right click does. */
export async function openContextMenu(label: string): Promise<void> {
  const [target] = [...document.querySelectorAll<HTMLElement>('[dir=auto]')].filter(element =>
    element.textContent?.includes(label),
  )
  await act(async () => {
    target?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  })
}

/** The labels of the entries in the open menu. */
export const menuEntries = () =>
  [...document.querySelectorAll('[aria-modal=true] [role=button]')]
    .map(element => element.getAttribute('aria-label') ?? element.textContent)
    .filter(label => label !== 'Close menu')
