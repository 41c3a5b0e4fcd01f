// Shows the full text of one to-do, with buttons to complete or delete it.
import type { Todo } from '@tarn/shared/automations/todo'
import { createMessageFormatter, useLanguage, useT } from '@/i18n'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'

/**
 * The labels name what pressing does, not the present state: a completed to-do gets the `open`
 * label, “Mark as to do”.
 */
const getLabel = createMessageFormatter({
  done: { en: 'Mark as done', zh: '标为已完成' },
  open: { en: 'Mark as to do', zh: '标为未完成' },
})

interface TodoSheetProps {
  /** The sheet is open while this is set. */
  todo: Todo | undefined
  /**
   * Required even while the sheet is closed. An empty `text` leaves out the line below the title.
   */
  detail: { text: string; late: boolean }
  onClose: () => void
  onToggle: (todo: Todo) => void
  onDelete: (todo: Todo) => void
}

export function TodoSheet({ todo, detail, onClose, onToggle, onDelete }: TodoSheetProps) {
  const t = useT()
  const language = useLanguage()
  return (
    <ScrollableSheet open={todo !== undefined} onClose={onClose} title={t('To-dos')}>
      {todo && (
        <>
          <AppText variant="heading" tone="ink" selectable>
            {todo.title}
          </AppText>
          {detail.text ? (
            <AppText variant="secondary" tone={detail.late ? 'deletions' : 'inkSecondary'}>
              {detail.text}
            </AppText>
          ) : null}
          <SettingsCard>
            <SettingsRow
              icon="check"
              label={getLabel(language, todo.completedAt ? 'open' : 'done')}
              showChevron={false}
              onPress={() => {
                onToggle(todo)
                onClose()
              }}
            />
            <SettingsRow
              icon="trash"
              label={t('Delete')}
              destructive
              showChevron={false}
              onPress={() => onDelete(todo)}
            />
          </SettingsCard>
        </>
      )}
    </ScrollableSheet>
  )
}
