// Draws rows in a chat whose computer answers as a test wants, and presses what a reader would press.
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { SafeAreaInsetsContext } from 'react-native-safe-area-context'
import { vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { setReduceMotionPreference } from '@/ui/theme/reduceMotion'
import { type Standing, TranscriptConversationId, TurnStanding } from '../contexts'
import { type TranscriptActions, TranscriptActionsContext } from '../transcriptActions'

// Renders transcript rows inside the contexts they need and lets a test read and press what is on
// the page. The first `read` creates a React root and later ones update it, so component state
// survives until `leave` removes everything. Lookups search the whole document, not only the rows.
// `pass` needs Vitest's fake timers to be on. The flag set here tells React that updates are
// wrapped in `act`; without it, React logs warnings.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

// The test's browser calls every movement that ends early a failure.
setReduceMotionPreference('on')

/** Pictures stay on their way. */
export const connection = {
  era: {},
  deviceKey: 'computer',
  connected: true,
  command: () => new Promise<never>(() => {}),
} as Partial<ConnectionValue> as ConnectionValue
/**
 * Listeners are never called, so rows aren't told of a later change to `connection`.
 */
const computer = { subscribe: () => () => {}, value: () => connection }

const yes = () => vi.fn(async () => {})

/**
 * `answers` is spread last and replaces the defaults, as in `chatActions({ delivery: async () =>
 * 'failed' })`. `satisfies` keeps the mock types, so tests can inspect the calls.
 */
export function chatActions(answers: Partial<TranscriptActions> = {}) {
  return {
    stopTask: yes(),
    retry: yes(),
    editAndResend: yes(),
    delivery: vi.fn(async () => 'ok' as const),
    stop: yes(),
    fork: yes(),
    connectPlugin: vi.fn(async () => ({})),
    sendFollowUp: yes(),
    dismissPluginSuggestion: yes(),
    ...answers,
  } satisfies TranscriptActions
}

let root: ReturnType<typeof createRoot> | undefined

/** Without actions the rows stand outside a chat. */
export async function read(
  rows: ReactNode,
  actions: TranscriptActions | null = null,
  standing: Standing = 'open',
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
              <TurnStanding value={standing}>{rows}</TurnStanding>
            </TranscriptConversationId>
          </TranscriptActionsContext>
        </ConnectionContext>
      </SafeAreaInsetsContext>,
    ),
  )
}

/**
 * Unmounting runs the effect cleanups before the page is emptied. Clearing `root` makes the next
 * `read` build a new host.
 */
export function leave(): void {
  act(() => root?.unmount())
  root = undefined
  document.body.replaceChildren()
}

export const pass = (ms: number) => act(async () => vi.advanceTimersByTimeAsync(ms))

/** Sheets stand beside the rows. */
export const text = () => document.body.textContent ?? ''

/**
 * The whole name must match. Text counts only if there is no `aria-label`.
 */
const named = (name: string) => (element: Element) =>
  (element.getAttribute('aria-label') ?? element.textContent) === name

/**
 * If several buttons match, the last in document order is returned.
 */
export function button(name: string): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>('[role=button], [role=radio]')].filter(named(name)).at(-1)
}

export async function press(name: string): Promise<void> {
  const found = button(name)
  // Fails with the page's text, so a missing button doesn't pass unnoticed.
  if (!found) throw new Error(`No button says "${name}" in: ${text()}`)
  await act(async () => found.click())
}

/** As a mouse asks for the menu of what says this. */
export async function askForMenu(words: string): Promise<void> {
  const [found] = [...document.querySelectorAll<HTMLElement>('[dir=auto]')].filter(element =>
    element.textContent?.includes(words),
  )
  await act(async () => {
    found?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  })
}

/** The entries of the open menu. */
export const choices = () =>
  [...document.querySelectorAll('[aria-modal=true] [role=button]')]
    .map(element => element.getAttribute('aria-label') ?? element.textContent)
    .filter(label => label !== 'Close menu')
