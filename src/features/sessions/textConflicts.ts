// Asks the user which text to keep if a text was edited on the phone and has also changed on the computer.
import { type TextKey, t } from '@/i18n'
import { chooseAction } from '@/ui/dialogs/dialogQueue'

interface TextConflict {
  title: string
  /** The text on the computer. If it is missing or empty, the dialog says only that the text has changed. */
  theirs?: string
  onUseOwn: () => void
  onUseTheirs: () => void
}

/**
 * Asks which of the two texts to keep. If the user closes the dialog without a choice, both texts stay, and the app
 * asks again next time.
 */
export function showConflict({ title, theirs, onUseOwn, onUseTheirs }: TextConflict): void {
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
 * Asks about one conflicting field after another, and resolves once the user has decided about all of them. If the user
 * closes a dialog without a choice, the promise never resolves.
 */
export async function resolveConflicts<Form extends object>(
  form: {
    findConflicts: () => (keyof Form)[]
    resolveConflict: (field: keyof Form, keepOwn: boolean) => void
  },
  savedValues: Partial<Form>,
  titles: ReadonlyMap<keyof Form, TextKey>,
): Promise<void> {
  const next = () => form.findConflicts().find(field => titles.has(field))
  for (let field = next(); field !== undefined; field = next()) {
    const conflictingField = field
    await new Promise<void>(resolve => {
      const answer = (keepOwn: boolean) => () => {
        form.resolveConflict(conflictingField, keepOwn)
        resolve()
      }
      const theirs = String(savedValues[conflictingField] ?? '')
      showConflict({
        title: t(titles.get(conflictingField)!),
        theirs,
        onUseOwn: answer(true),
        onUseTheirs: answer(false),
      })
    })
  }
}
