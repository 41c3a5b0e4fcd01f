// The app asks its questions one at a time, oldest first. Nothing here is drawn; the confirm sheet shows
// whatever dialog is active.

import { useSyncExternalStore } from 'react'
import { t, tMaybe } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import { isNetworkFailure } from '@/i18n/failures/failurePatterns'
import { failureMessage, plainFailure } from '@/i18n/failures/plainFailure'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { createListeners } from '../listeners'

export type DialogButtonTone = 'primary' | 'destructive' | 'cancel' | 'default'

export interface DialogAction {
  label: string
  tone: DialogButtonTone
  /** Runs after the dialog has left the queue. */
  onPress: () => void
}

export interface Dialog {
  id: number
  title: string
  message?: string
  actions: readonly DialogAction[]
  /** Runs when the dialog is closed without choosing an action. */
  onDismiss: () => void
  question?: ConfirmationQuestion
}

const isQuestion = ({ actions }: Dialog) => actions.some(({ tone }) => tone === 'cancel')

/** The app tells something, or somebody elsewhere asks: the user hasn't opened it. */
export const isOpenedByApp = (dialog: Dialog): boolean =>
  dialog.question?.isUnsolicited || !isQuestion(dialog)

let queue: readonly Dialog[] = []
let nextId = 1
const listeners = createListeners()

function updateQueue(next: readonly Dialog[]): void {
  queue = next
  listeners.notify()
}

export function getActiveDialog(): Dialog | null {
  return queue[0] ?? null
}

export function useActiveDialog(): Dialog | null {
  return useSyncExternalStore(listeners.subscribe, getActiveDialog, getActiveDialog)
}

/** Whether something that came by itself waits for its reader. */
export const hasDialogOpenedByApp = (): boolean => queue.some(isOpenedByApp)

export const waitForDialogChange = (): Promise<void> =>
  new Promise(resolve => {
    const stop = listeners.subscribe(() => {
      stop()
      resolve()
    })
  })

export function presentDialog(dialog: Omit<Dialog, 'id'>): void {
  updateQueue([...queue, { ...dialog, id: nextId++ }])
}

// A dialog leaves before its handler runs: the handler may fail, or ask the next question.
function closeActiveDialog(id: number | undefined, run: (dialog: Dialog) => void): void {
  const active = getActiveDialog()
  if (!active || (id !== undefined && active.id !== id)) return
  updateQueue(queue.slice(1))
  run(active)
}

export function resolveDialogAction(dialogId: number, pressedAction: DialogAction): void {
  closeActiveDialog(dialogId, () => pressedAction.onPress())
}

export function dismissActiveDialog(dialogId?: number): void {
  closeActiveDialog(dialogId, dialog => dialog.onDismiss())
}

/** For a page that gives way: questions are about what stood there. What only tells something stays. */
export function dismissQuestions(shouldDismiss: (dialog: Dialog) => boolean = isQuestion): void {
  const dismissed = queue.filter(shouldDismiss)
  updateQueue(queue.filter(dialog => !dismissed.includes(dialog)))
  for (const dialog of dismissed) dialog.onDismiss()
}

/** For a question that is about nothing any more: it goes as if the user had said yes. False where nobody was asked. */
export function confirmPendingQuestion(question: ConfirmationQuestion): boolean {
  const pendingDialog = queue.find(dialog => dialog.question === question)
  if (!pendingDialog) return false
  updateQueue(queue.filter(dialog => dialog !== pendingDialog))
  pendingDialog.actions.at(-1)?.onPress()
  return true
}

const noop = () => {}

export interface ConfirmationQuestion {
  title: string
  message?: string
  /** The caption of the confirming button. */
  confirm: string
  destructive?: boolean
  /** Nobody here asked for it, as when a link on another site does: it takes longer before it can be answered. */
  isUnsolicited?: boolean
}

/** True when the user confirms, false for everything else. */
export function ask(question: ConfirmationQuestion): Promise<boolean> {
  const { title, message, confirm, destructive } = question
  // A second quick press comes before the question is drawn over its button.
  if (destructive && queue.some(dialog => dialog.title === title && dialog.message === message)) {
    return Promise.resolve(false)
  }
  return new Promise(resolve => {
    const decline = () => resolve(false)
    presentDialog({
      title,
      message,
      actions: [
        { label: t('Cancel'), tone: 'cancel', onPress: decline },
        { label: confirm, tone: destructive ? 'destructive' : 'primary', onPress: () => resolve(true) },
      ],
      onDismiss: decline,
      question,
    })
  })
}

const createOkAction = (): DialogAction => ({ label: t('OK'), tone: 'primary', onPress: noop })

/** What may be done already isn't said to have failed: for dialogs that are handed the words of a failure. */
export const failureDialogTitle = (failure: unknown, defaultTitle: string): string =>
  failure instanceof UserFacingError && failure.title ? t(failure.title) : defaultTitle

/** What the computer quotes, as the words of a hook that refused a commit, is told whole. */
const messageOf = (failure: Error): string =>
  failure instanceof UserFacingError && !failure.isWordedByApp ? failure.message : detailedFailure(failure)

/** Says in a title what the dialog is about. */
export type FormatTitle = (title: string) => string

const unchanged: FormatTitle = title => title

export function tell(title: string, message?: unknown, formatDialogTitle = unchanged): void {
  const text = message instanceof Error ? messageOf(message) : (message ?? undefined)
  presentNotice({
    title: formatDialogTitle(failureDialogTitle(message, title)),
    ...(text !== undefined && { message: String(text) }),
    actions: [createOkAction()],
  })
}

/** What was sent or ticked in a tunnel comes back for the same reason. */
function presentNotice(notice: Pick<Dialog, 'title' | 'message' | 'actions'>): void {
  const { title, message } = notice
  if (!queue.some(each => each.title === title && each.message === message))
    presentDialog({ ...notice, onDismiss: noop })
}

export interface ActionMenuItem {
  label: string
  destructive?: boolean
  onPress: () => void
}

export function chooseAction(menu: {
  title: string
  message?: string
  actions: readonly ActionMenuItem[]
}): void {
  presentDialog({
    title: menu.title,
    message: menu.message,
    actions: [
      ...menu.actions.map(({ label, destructive, onPress }): DialogAction => {
        return { label, tone: destructive ? 'destructive' : 'default', onPress }
      }),
      { label: t('Cancel'), tone: 'cancel', onPress: noop },
    ],
    onDismiss: noop,
  })
}

/** Tells of a failure in one plain sentence, with the raw words behind "Details". */
export function reportFailure(title: string, failure: unknown, formatDialogTitle = unchanged): void {
  const message = plainFailure(failure)
  const raw = tMaybe(failureMessage(failure))
  const details: DialogAction = {
    label: t('Details'),
    tone: 'default',
    onPress: () => tell(t('Details'), raw),
  }
  presentNotice({
    title: formatDialogTitle(failureDialogTitle(failure, title)),
    message,
    // What is said above already is no detail.
    actions:
      raw && raw !== message && !isNetworkFailure(raw) ? [details, createOkAction()] : [createOkAction()],
  })
}
