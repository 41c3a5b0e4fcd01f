// Commit messages that were begun, for as long as the app runs.
const drafts = new Map<string, string>()

/** A message belongs to one branch of one folder. */
export const readCommitDraft = (key: string): string => drafts.get(key) ?? ''

export function writeCommitDraft(key: string, text: string): void {
  if (text) drafts.set(key, text)
  else drafts.delete(key)
}
