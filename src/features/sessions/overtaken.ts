// Words were typed over something that has become another one at the computer since: the user says which stays.
import { t } from '@/i18n'
import { chooseAction } from '@/ui/dialogs/dialogQueue'

interface Overtaken {
  title: string
  /** As the computer has it now. Without it, or where it is empty, it is only said that it has changed. */
  theirs?: string
  onOwn: () => void
  onTheirs: () => void
}

/** Without an answer both stay, and it is asked again the next time. */
export function offerOvertaken({ title, theirs, onOwn, onTheirs }: Overtaken): void {
  chooseAction({
    title,
    message: theirs?.trim()
      ? t('This has become “{name}” on your computer since. Yours would take its place.', { name: theirs })
      : t('This text has changed on your computer since. Yours would take its place.'),
    actions: [
      { label: t('Use my text'), onPress: onOwn },
      { label: t('Discard my text'), destructive: true, onPress: onTheirs },
    ],
  })
}
