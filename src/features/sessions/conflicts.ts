// Words were typed over something that has become another one at the computer since: the user says which stays.
import { type TextKey, t } from '@/i18n'
import { chooseAction } from '@/ui/dialogs/dialogQueue'

interface Conflict {
  title: string
  /** As the computer has it now. Without it, or where it is empty, it is only said that it has changed. */
  theirs?: string
  onUseOwn: () => void
  onUseTheirs: () => void
}

/** Without an answer both stay, and it is asked again the next time. */
export function showConflict({ title, theirs, onUseOwn, onUseTheirs }: Conflict): void {
  chooseAction({
    title,
    message: theirs?.trim()
      ? t('This was changed to “{name}” on your computer. Saving your text will replace it.', {
          name: theirs,
        })
      : t('This text has changed on your computer. Saving yours will overwrite those changes.'),
    actions: [
      { label: t('Use my text'), onPress: onUseOwn },
      { label: t('Discard my text'), destructive: true, onPress: onUseTheirs },
    ],
  })
}

/**
 * Asks for one text after the other. Resolves when all were answered; without an answer nothing goes on. `titles` are what
 * people call the fields that are asked about.
 */
export async function resolveConflicts<Form extends object>(
  form: { findConflicts: () => (keyof Form)[]; resolveConflict: (field: keyof Form, isOwn: boolean) => void },
  known: Partial<Form>,
  titles: ReadonlyMap<keyof Form, TextKey>,
): Promise<void> {
  const next = () => form.findConflicts().find(field => titles.has(field))
  for (let field = next(); field !== undefined; field = next()) {
    const asked = field
    await new Promise<void>(resolve => {
      const answer = (isOwn: boolean) => () => {
        form.resolveConflict(asked, isOwn)
        resolve()
      }
      const theirs = String(known[asked] ?? '')
      showConflict({
        title: t(titles.get(asked)!),
        theirs,
        onUseOwn: answer(true),
        onUseTheirs: answer(false),
      })
    })
  }
}
