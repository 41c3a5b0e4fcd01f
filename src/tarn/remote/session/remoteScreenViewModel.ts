// The state of a remote session, and what the screen shows for it. The picture is stored separately, because it changes
// many times per second.
import type { BrowserTab, ServerBrowserMessage } from '@tarn/shared/serverBrowser/serverMessages'
import { t } from '@/i18n'
import { siteNameOfUrl } from '@/i18n/names'
import type { StopRequestStatus } from '../../adapter/pendingStops'
import type { ComputerWindow } from '../../methods/remoteControlShapes'
import { remainingWorkText } from '../../stopping/remainingWorkText'
import type { ModifierKeyId } from '../control/inputEvents'
import { INITIAL_CONTROL_LEASE, type LeaseSnapshot } from '../control/remoteControlLease'
import type { Size } from '../control/remoteScreenGeometry'
import { LIVE_TEXT_SENTINEL } from '../control/remoteTypingField'
import type { ServerBrowserStreamStatus } from '../stream/serverBrowserStream'

/** "desktop" is the computer's own screen. "browser" is the browser that an agent controls for a chat. */
export type RemoteScreenMode = 'desktop' | 'browser'

/**
 * State of the last emergency stop. "stopped" means that the computer has confirmed that nothing is running any more.
 */
type StopOutcome = { state: 'none' } | { state: 'stopped' } | StopRequestStatus

/** Some fields apply only to one of the two modes. In the other mode, they keep their initial value. */
export interface RemoteSessionState {
  readonly mode: RemoteScreenMode
  readonly title: string
  readonly connected: boolean
  readonly leaseState: LeaseSnapshot
  readonly stop: StopOutcome
  /** True while any agent works on the computer. */
  readonly isStopNeeded: boolean
  /** True while the computer doesn't respond. */
  readonly isComputerUnresponsive: boolean
  /** The user has requested control, but the computer hasn't responded yet. */
  readonly isTakingOver: boolean
  /** The user's last input may be carried out late, because the computer didn't respond when it was sent. */
  readonly mayInputRunLate: boolean
  /** Size of the remote screen. The points of input events refer to it. */
  readonly remoteSize: Size
  readonly hasFrame: boolean
  readonly toast: string | null
  /** Modifiers for the next click or key, in the order in which the user turned them on. */
  readonly activeModifiers: readonly ModifierKeyId[]
  /** Text of the phone's input field. Everything typed into this field is also typed on the computer. */
  readonly liveTextValue: string

  readonly browserStatus: ServerBrowserStreamStatus
  readonly tabs: readonly BrowserTab[]
  readonly selectedTabId: string | null
  /**
   * The tab and page that the browser had when the latest picture arrived. Differs from the selected tab until the
   * first picture of a newly selected tab arrives. Null if unknown.
   */
  readonly capturedTab: BrowserTab | null
  /** Whether the computer lets phones operate the browser. */
  readonly canOperateBrowser: boolean
  readonly dialog: ServerBrowserMessage<'dialogOpen'> | null
  /** What the user has typed into the dialog. */
  readonly dialogPrompt: string
  readonly remoteClipboardText: string

  readonly canInputToDesktop: boolean
  readonly windows: readonly ComputerWindow[]
  /** Null for the complete desktop. */
  readonly selectedWindowId: string | null
  /**
   * The window in the latest screenshot. Differs from `selectedWindowId` until the first screenshot of a newly selected
   * window arrives.
   */
  readonly capturedWindowId: string | null
  /** Why the computer's screen can't be shown or operated. */
  readonly desktopBlockedText: string | null
  /**
   * The picture of the desktop or browser is outdated, either because no newer one could be loaded or because the phone
   * was away.
   */
  readonly desktopStale: boolean
  /** The latest picture of the desktop took too long to arrive, so the user can only watch. */
  readonly isScreenTooSlow: boolean
}

/** The state before the computer has sent anything. */
export const INITIAL_REMOTE_SESSION_STATE: RemoteSessionState = {
  mode: 'desktop',
  title: '',
  connected: false,
  leaseState: INITIAL_CONTROL_LEASE,
  stop: { state: 'none' },
  isStopNeeded: false,
  isComputerUnresponsive: false,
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
  capturedTab: null,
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
  isScreenTooSlow: false,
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

/** Shown in place of the picture. */
export interface EmptyNotice {
  text: string
  icon?: 'lock' | 'preview'
  spinner?: true
  retry?: true
}

export interface RemoteScreenViewModel extends RemoteSessionState {
  /**
   * Whether the user can try to take control. If the computer doesn't allow control, the user sees the reason after
   * trying.
   */
  readonly canTakeOver: boolean
  /** Whether touches on the picture are currently sent to the computer. */
  readonly canInteract: boolean
  readonly activeTab: BrowserTab | null
  readonly pickerTitle: string
  /** The site of the page in an agent's browser. Null for a desktop. */
  readonly pickerSite: string | null
  /** The tabs or windows that the user can choose from. `RemoteSession.select` shows the one with the given key. */
  readonly pickerOptions: readonly PickerOption[]
  readonly statusBadge: StatusBadge
  /** Why a touch currently has no effect. */
  readonly blockedText: string
  /** Warns of agents that may still be running after an emergency stop, or of input that may be carried out late. */
  readonly warningText: string | null
  readonly emptyNotice: EmptyNotice
}

/** Key of the option that shows the complete desktop. */
export const ALL_WINDOWS_KEY = 'all'

export function createRemoteScreenViewModel(state: RemoteSessionState): RemoteScreenViewModel {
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

/** Identifies the visible page or window. The result changes when another one appears. */
export function visiblePageOrWindowKey(state: RemoteSessionState): string {
  if (state.mode === 'desktop') return [state.selectedWindowId, state.capturedWindowId].join('\n')
  return pageKey(findActiveTab(state))
}

const pageKey = (tab: BrowserTab | null): string => [tab?.tabId, tab?.url].join('\n')

/** True if text that is typed now would reach another page or window than before. */
export function hasTypingTargetChanged(before: RemoteSessionState, now: RemoteSessionState): boolean {
  if (now.mode === 'desktop') return before.selectedWindowId !== now.selectedWindowId
  return isAnotherPage(findActiveTab(before), findActiveTab(now))
}

/**
 * A change of only the query doesn't count, because search pages write each typed letter into their own address.
 */
export function isAnotherPage(previousTab: BrowserTab | null, currentTab: BrowserTab | null): boolean {
  if (!previousTab || !currentTab || previousTab.tabId !== currentTab.tabId)
    return pageKey(previousTab) !== pageKey(currentTab)
  if (previousTab.url === currentTab.url) return false
  return (
    previousTab.loading ||
    currentTab.loading ||
    withoutQuery(previousTab.url) !== withoutQuery(currentTab.url)
  )
}

const withoutQuery = (url: string) => url.replace(/[?#].*$/s, '')

/**
 * Returns the site of a tab, such as "example.com". Of other addresses, it returns only the start, such as "data:",
 * because the page may have written anything into the rest.
 */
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
  // Show the state of an emergency stop before anything else, even without a connection.
  if (stop.state === 'unconfirmed') return { tone: 'danger', text: t('Stop not confirmed') }
  if (stop.state === 'stopping') return { tone: 'danger', text: t('Stopping…') }
  if (!state.connected) return { tone: 'danger', text: t('Offline') }
  if (state.isComputerUnresponsive) return { tone: 'warning', text: t('Not responding') }
  if (leaseState.mode === 'stopped') return { tone: 'danger', text: t('Stopped') }
  if (leaseState.mode === 'another-viewer')
    return { tone: 'warning', text: t('Another viewer is in control') }
  if (state.desktopStale)
    return { tone: 'warning', text: state.isScreenTooSlow ? t('Slow connection') : t('Reconnecting…') }
  if (mode === 'browser' && browserStatus === 'connecting') return { tone: 'warning', text: t('Connecting…') }
  return { tone: leaseState.canSendInput ? 'accent' : 'success', text: null }
}

/**
 * Whether there is anything to take control of: a connected browser, or a desktop that can be controlled or has shown a
 * picture.
 */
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
  if (state.desktopStale)
    return state.isScreenTooSlow
      ? t('The connection is too slow to control this screen. Try choosing a smaller window.')
      : outdatedScreenText()
  return viewOnlyModeText()
}

export const outdatedScreenText = () => t('The screen isn’t up to date. Wait for it to refresh.')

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
