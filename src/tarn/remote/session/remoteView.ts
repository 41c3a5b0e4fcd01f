// What a remote screen shows, and how its facts become words. The picture itself isn't among them: it changes many times
// a second, and only what draws it hears of that.
import type { BrowserTab, ServerBrowserMessage } from '@tarn/shared/serverBrowser/serverMessages'
import { t } from '@/i18n'
import { siteNameOfUrl } from '@/i18n/names'
import type { StopRequestStatus } from '../../adapter/pendingStops'
import type { ComputerWindow } from '../../methods/computerShapes'
import { remainingWorkText } from '../../stopping/remainingWorkText'
import { INITIAL_CONTROL_LEASE, type LeaseSnapshot } from '../control/controlLease'
import type { Size } from '../control/geometry'
import type { ModifierKeyId } from '../control/inputEvents'
import { LIVE_TEXT_SENTINEL } from '../control/liveText'
import type { ServerBrowserStreamStatus } from '../stream/serverBrowserStream'

/** "desktop": the computer's own screen. "browser": the one that an agent drives for a chat. */
export type RemoteViewMode = 'desktop' | 'browser'

/** What became of the last emergency stop. "stopped": the computer confirmed that all of it stands still. */
type StopOutcome = { state: 'none' } | { state: 'stopped' } | StopRequestStatus

/** The facts. Those of the other mode stay as they began. */
export interface RemoteSessionState {
  readonly mode: RemoteViewMode
  readonly title: string
  readonly connected: boolean
  readonly leaseState: LeaseSnapshot
  readonly stop: StopOutcome
  /** Some agent works at the computer. */
  readonly isStopNeeded: boolean
  /** The computer doesn't answer just now. */
  readonly isSilent: boolean
  /** The person asked for control, and the computer hasn't answered yet. */
  readonly isTakingOver: boolean
  /** What the person did last was sent into the silence. */
  readonly mayInputRunLate: boolean
  /** What the points of frames refer to. */
  readonly remoteSize: Size
  readonly hasFrame: boolean
  readonly toast: string | null
  /** Those that the next click or key takes along, in the order in which they were switched on. */
  readonly activeModifiers: readonly ModifierKeyId[]
  /** What the field holds that is the computer's keyboard. */
  readonly liveTextValue: string

  readonly browserStatus: ServerBrowserStreamStatus
  readonly tabs: readonly BrowserTab[]
  readonly selectedTabId: string | null
  /** Whether the computer lets phones operate the browser. */
  readonly canOperateBrowser: boolean
  readonly dialog: ServerBrowserMessage<'dialogOpen'> | null
  /** What was typed into it. */
  readonly dialogPrompt: string
  readonly remoteClipboardText: string

  readonly canInputToDesktop: boolean
  readonly windows: readonly ComputerWindow[]
  /** Null for the whole desktop. */
  readonly selectedWindowId: string | null
  /** The picture of another one may take its time. */
  readonly capturedWindowId: string | null
  /** Why the computer's screen can't be shown or operated. */
  readonly desktopBlockedText: string | null
  /** The picture is from before the last try to get one, which failed, or from before the phone was away. */
  readonly desktopStale: boolean
}

/** Before anything was heard of the computer. */
export const INITIAL_REMOTE_SESSION_STATE: RemoteSessionState = {
  mode: 'desktop',
  title: '',
  connected: false,
  leaseState: INITIAL_CONTROL_LEASE,
  stop: { state: 'none' },
  isStopNeeded: false,
  isSilent: false,
  isTakingOver: false,
  mayInputRunLate: false,
  remoteSize: { width: 1280, height: 800 },
  hasFrame: false,
  toast: null,
  activeModifiers: [],
  liveTextValue: LIVE_TEXT_SENTINEL,
  browserStatus: 'connecting',
  tabs: [],
  selectedTabId: null,
  canOperateBrowser: true,
  dialog: null,
  dialogPrompt: '',
  remoteClipboardText: '',
  canInputToDesktop: false,
  windows: [],
  selectedWindowId: null,
  capturedWindowId: null,
  desktopBlockedText: null,
  desktopStale: false,
}

export interface PickerOption {
  key: string
  title: string
  sub: string
  selected: boolean
}

export interface StatusBadge {
  tone: 'danger' | 'warning' | 'success' | 'accent'
  text: string | null
}

/** Stands in for the picture. */
export interface EmptyNotice {
  text: string
  icon?: 'lock' | 'preview'
  spinner?: true
  retry?: true
}

export interface RemoteView extends RemoteSessionState {
  /** Whether there is anything yet that could be taken over. Why the computer refuses it is told when asked. */
  readonly canTakeOver: boolean
  /** Whether touches may become input now. */
  readonly canInteract: boolean
  readonly activeTab: BrowserTab | null
  readonly pickerTitle: string
  /** Of the page in an agent's browser. */
  readonly pickerSite: string | null
  /** Tabs or windows. `select` of the session takes their keys. */
  readonly pickerOptions: readonly PickerOption[]
  readonly statusBadge: StatusBadge
  /** Why a touch would do nothing. */
  readonly blockedText: string
  /** What may still go on after an emergency stop, or be done that the person did. */
  readonly warningText: string | null
  readonly emptyNotice: EmptyNotice
}

/** The key of the row that shows the whole desktop. */
export const ALL_WINDOWS_KEY = 'all'

export function createRemoteView(state: RemoteSessionState): RemoteView {
  const activeTab = findActiveTab(state)
  return {
    ...state,
    activeTab,
    canTakeOver: state.connected && !state.isTakingOver && hasContent(state),
    canInteract:
      state.leaseState.canSendInput && isInputAllowed(state) && state.hasFrame && !state.desktopStale,
    blockedText: blockedText(state),
    pickerTitle: pickerTitle(state, activeTab),
    pickerSite: activeTab && siteOfTab(activeTab),
    pickerOptions: state.mode === 'browser' ? tabOptions(state) : windowOptions(state),
    statusBadge: statusBadge(state),
    warningText: unconfirmedStopText(state.stop) ?? lateInputText(state),
    emptyNotice: emptyNotice(state),
  }
}

const findActiveTab = ({ tabs, selectedTabId }: RemoteSessionState): BrowserTab | null =>
  tabs.find(({ tabId }) => tabId === selectedTabId) ?? tabs[0] ?? null

/** The page or window on display, as long as it stays the same. */
export function visibleContentKey(state: RemoteSessionState): string {
  if (state.mode === 'desktop') return [state.selectedWindowId, state.capturedWindowId].join('\n')
  const { tabId, url } = findActiveTab(state) ?? {}
  return [tabId, url].join('\n')
}

/** Whether what is typed next would reach another page or window. Searches write each letter into their own address. */
export function hasTypingTargetChanged(before: RemoteSessionState, now: RemoteSessionState): boolean {
  if (now.mode === 'desktop') return before.selectedWindowId !== now.selectedWindowId
  const [left, shown] = [findActiveTab(before), findActiveTab(now)]
  if (!left || !shown || left.tabId !== shown.tabId)
    return visibleContentKey(before) !== visibleContentKey(now)
  if (left.url === shown.url) return false
  return left.loading || shown.loading || withoutQuery(left.url) !== withoutQuery(shown.url)
}

const withoutQuery = (url: string) => url.replace(/[?#].*$/s, '')

/** Whose page it is: its title may say anything, and so may what follows "data:". One that another page fills has none. */
const siteOfTab = ({ url }: BrowserTab): string =>
  siteNameOfUrl(url) ?? /^(?:about:blank|[\w+.-]{1,20}:)/.exec(url)?.[0] ?? 'about:blank'

function pickerTitle(
  { mode, title, windows, selectedWindowId }: RemoteSessionState,
  activeTab: BrowserTab | null,
) {
  if (mode === 'browser') return activeTab?.title || title || t('Agent browser')
  const window = windows.find(({ id }) => id === selectedWindowId)
  return window?.title || window?.appName || title || t('All windows')
}

function tabOptions({ tabs, selectedTabId }: RemoteSessionState): PickerOption[] {
  return tabs.map(tab => ({
    key: tab.tabId,
    title: tab.title || tab.url,
    sub: siteOfTab(tab),
    selected: tab.tabId === selectedTabId,
  }))
}

function windowOptions({ windows, selectedWindowId }: RemoteSessionState): PickerOption[] {
  const all = {
    key: ALL_WINDOWS_KEY,
    title: t('Desktop'),
    sub: t('All windows'),
    selected: !selectedWindowId,
  }
  const rows = windows.map(({ id, title, appName }) => ({
    key: id,
    title: title || appName || id,
    sub: appName,
    selected: id === selectedWindowId,
  }))
  return [all, ...rows]
}

function statusBadge(state: RemoteSessionState): StatusBadge {
  const { mode, stop, leaseState, browserStatus } = state
  // First, also without a link: whoever pressed it wants to know nothing else.
  if (stop.state === 'unconfirmed') return { tone: 'danger', text: t('Stop not confirmed') }
  if (stop.state === 'stopping') return { tone: 'danger', text: t('Stopping…') }
  if (!state.connected) return { tone: 'danger', text: t('Offline') }
  if (state.isSilent) return { tone: 'warning', text: t('Not responding') }
  if (leaseState.mode === 'stopped') return { tone: 'danger', text: t('Stopped') }
  if (leaseState.mode === 'another-viewer')
    return { tone: 'warning', text: t('Another viewer is in control') }
  if (state.desktopStale) return { tone: 'warning', text: t('Reconnecting…') }
  if (mode === 'browser' && browserStatus === 'connecting') return { tone: 'warning', text: t('Connecting…') }
  return { tone: leaseState.canSendInput ? 'accent' : 'success', text: null }
}

/** The computer has shown something, or said what it lets phones do. */
function hasContent({
  mode,
  browserStatus,
  desktopBlockedText,
  canInputToDesktop,
  hasFrame,
}: RemoteSessionState) {
  return mode === 'browser'
    ? browserStatus === 'open'
    : !desktopBlockedText && (canInputToDesktop || hasFrame)
}

function isInputAllowed({ mode, canOperateBrowser, canInputToDesktop }: RemoteSessionState): boolean {
  return mode === 'browser' ? canOperateBrowser : canInputToDesktop
}

function blockedText(state: RemoteSessionState): string {
  if (!state.leaseState.canSendInput) return t('Take over first to click')
  if (!state.hasFrame) return emptyNotice(state).text
  if (state.desktopStale) return t('The screen isn’t up to date. Wait for it to refresh.')
  return viewOnlyModeText()
}

export const viewOnlyModeText = () =>
  t('View-only mode. Turn on interactive control in Tarn on your computer to click or type.')

function lateInputText({ mayInputRunLate }: RemoteSessionState): string | null {
  return mayInputRunLate ? t('Your computer isn’t responding. Your last action may still go through.') : null
}

function unconfirmedStopText(stop: StopOutcome): string | null {
  return stop.state === 'unconfirmed' ? remainingWorkText(stop.left) : null
}

function emptyNotice(state: RemoteSessionState): EmptyNotice {
  const { mode, browserStatus } = state
  if (!state.connected) return { text: t("Can't reach your computer right now.") }
  if (mode === 'desktop') {
    if (state.desktopBlockedText) return { icon: 'lock', text: state.desktopBlockedText }
    return { spinner: true, text: t('Waiting for computer screen…') }
  }
  if (browserStatus === 'unavailable') {
    return { retry: true, icon: 'preview', text: t('This chat does not have an open browser right now.') }
  }
  if (browserStatus === 'error' || browserStatus === 'closed') {
    return { text: t('Could not reach the browser stream. Try again.'), retry: true }
  }
  return { spinner: true, text: t('Waiting for browser view…') }
}
