import { dismissActiveDialog, getActiveDialog } from '../dialogQueue'

/** Closes all dialogs. This answers open questions with no. */
export function clearDialogs(): void {
  while (getActiveDialog()) dismissActiveDialog()
}
