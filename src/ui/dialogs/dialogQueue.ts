// The queue of the app's dialogs, which are shown one at a time, oldest first. This module renders nothing:
// `ConfirmSheetHost` shows the active dialog.

import { useSyncExternalStore } from 'react'
import { t, tMaybe } from '@/i18n'
import { computerMessageText, detailedFailure } from '@/i18n/failures/detailedFailureText'
import { isNetworkFailure } from '@/i18n/failures/knownFailureMessages'
import { failureMessage, plainFailure } from '@/i18n/failures/plainFailureText'
import { hasQuotedMessage, UserFacingError } from '@/i18n/failures/userFacingError'
import { createListeners } from '../listeners'

export type DialogButtonTone = 'primary' | 'destructive' | 'cancel' | 'default'

export interface DialogAction {
  label: string
  tone: DialogButtonTone
  /** Called after the dialog has left the queue. */
  onPress: () => void
}

export interface Dialog {
  id: number
  title: string
  message?: string
  actions: readonly DialogAction[]
  /** Called when the dialog is closed without choosing an action. */
  onDismiss: () => void
  question?: ConfirmationQuestion
}

const isQuestion = ({ actions }: Dialog) => actions.some(({ tone }) => tone === 'cancel')

/** True for notices, and for questions that the user didn't cause, such as one caused by a link on another site. */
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

/** Whether the user still has to close a notice, or answer a question that the user didn't cause. */
export const hasDialogOpenedByApp = (): boolean => queue.some(isOpenedByApp)

export const waitUntilDialogQueueChanges = (): Promise<void> =>
  new Promise(resolve => {
    const stop = listeners.subscribe(() => {
      stop()
      resolve()
    })
  })

export function presentDialog(dialog: Omit<Dialog, 'id'>): void {
  updateQueue([...queue, { ...dialog, id: nextId++ }])
}

// The dialog is removed before its handler runs, because the handler may throw or open the next dialog.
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

/**
 * Closes all questions without an answer. Called when the app leaves the current page, because the questions are about
 * that page. By default, notices stay.
 */
export function dismissQuestions(shouldDismiss: (dialog: Dialog) => boolean = isQuestion): void {
  const dismissed = queue.filter(shouldDismiss)
  updateQueue(queue.filter(dialog => !dismissed.includes(dialog)))
  for (const dialog of dismissed) dialog.onDismiss()
}

/** Answers an open question with yes, because it no longer matters. Returns false if the question isn't open. */
export function acceptDialogIfOpen(question: ConfirmationQuestion): boolean {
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
  /** Label of the button that confirms. */
  confirm: string
  destructive?: boolean
  /**
   * True if the user didn't cause the question, for example if a link on another site did. It then takes longer until
   * the question can be answered.
   */
  isUnsolicited?: boolean
}

/** Resolves to true if the user confirms, and to false in all other cases. */
export function ask(question: ConfirmationQuestion): Promise<boolean> {
  const { title, message, confirm, destructive, isUnsolicited } = question
  // Ignore a second quick press, which can arrive before the dialog covers the button. But two links on other sites
  // may cause the same question, and each of them needs its own answer.
  if (!isUnsolicited && queue.some(dialog => dialog.title === title && dialog.message === message)) {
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

/**
 * Returns the title for a failure. It doesn't say that the action failed if it may have succeeded. Only needed if the
 * failure is passed to the dialog as text, not as an `Error`.
 */
export const failureDialogTitle = (failure: unknown, defaultTitle: string): string =>
  failure instanceof UserFacingError && failure.title ? t(failure.title) : defaultTitle

/**
 * Returns the message to show for a failure. A message that quotes the computer, such as the output of a commit hook,
 * is shown in full.
 */
const dialogMessageOf = (failure: Error): string =>
  hasQuotedMessage(failure) ? computerMessageText(failureMessage(failure)) : detailedFailure(failure)

/** Adds the subject of a dialog to its title, such as the name of a chat. */
export type FormatTitle = (title: string) => string

const keepTitle: FormatTitle = title => title

export function tell(dialogTitle: string, message?: unknown, formatTitle = keepTitle): void {
  const text = message instanceof Error ? dialogMessageOf(message) : (message ?? undefined)
  presentNotice({
    title: formatTitle(failureDialogTitle(message, dialogTitle)),
    ...(text !== undefined && { message: String(text) }),
    actions: [createOkAction()],
  })
}

/**
 * Shows a notice, unless the same one is already in the queue. If the connection is lost, several actions fail for the
 * same reason.
 */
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

/** Shows a failure as one plain sentence, with the original message behind "Details". */
export function reportFailure(dialogTitle: string, failure: unknown, formatTitle = keepTitle): void {
  const message = plainFailure(failure)
  const originalMessage = tMaybe(failureMessage(failure))
  const details: DialogAction = {
    label: t('Details'),
    tone: 'default',
    onPress: () => tell(t('Details'), originalMessage),
  }
  presentNotice({
    title: formatTitle(failureDialogTitle(failure, dialogTitle)),
    message,
    // Leave out "Details" if they would only repeat the message.
    actions:
      originalMessage &&
      originalMessage !== message &&
      (hasQuotedMessage(failure) || !isNetworkFailure(originalMessage))
        ? [details, createOkAction()]
        : [createOkAction()],
  })
}
