import { dismissActiveDialog, getActiveDialog } from '../dialogQueue'

/** Every question is answered with no. */
export function clearDialogs(): void {
  while (getActiveDialog()) dismissActiveDialog()
}
