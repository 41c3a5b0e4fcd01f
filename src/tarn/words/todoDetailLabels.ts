// Texts that are shown along with the title of a to-do.
import type { Todo } from '@tarn/shared/automations/todo'
import { type TextKey, t } from '@/i18n'
import { createDateFormatter } from '@/i18n/formats'

const PRIORITIES: ReadonlyMap<string, TextKey> = new Map<string, TextKey>([
  ['urgent', 'Urgent'],
  ['high', 'High priority'],
  ['medium', 'Medium priority'],
  ['low', 'Low priority'],
])

export function priorityWords(priority: string): string | null {
  const label = PRIORITIES.get(priority)
  return label === undefined ? null : t(label)
}

const monthAndDay = createDateFormatter({ month: 'short', day: 'numeric' })

/** Returns "2024-05-12", for example, in the phone's time zone. */
function localDay(date: Date): string {
  // Fixed widths let `dueWords` compare days as strings: "2024-05-09" sorts before "2024-05-12".
  const twoDigits = (part: number) => String(part).padStart(2, '0')
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

export function dueWords(
  dueDate: string | null | undefined,
  now: number,
): { label: string; late: boolean } | null {
  if (!dueDate) return null
  const date = new Date(now)
  const today = localDay(date)
  const tomorrow = localDay(new Date(date.getFullYear(), date.getMonth(), date.getDate() + 1))
  // Missing parts get defaults, so "2024-05" means May 1. Parts that aren't numbers become NaN,
  // and then the label is the given text itself.
  const [year = 0, month = 1, day = 1] = dueDate.split('-').map(Number)
  const due = new Date(year, month - 1, day).getTime()
  const relativeDay = dueDate === today ? t('Today') : dueDate === tomorrow ? t('Tomorrow') : null
  // A to-do that is due today isn't late, since equal strings aren't less.
  return { label: relativeDay ?? (Number.isNaN(due) ? dueDate : monthAndDay(due)), late: dueDate < today }
}

export function todoDetail(
  todo: Todo,
  projectName: (id: string) => string | undefined,
  now: number,
): { text: string; late: boolean } {
  const due = dueWords(todo.dueDate, now)
  const parts = [
    priorityWords(todo.priority),
    due && t('Due {day}', { day: due.label }),
    todo.projectId && projectName(todo.projectId),
    todo.threadId && t('Handed to a chat'),
  ]
  // The filter drops parts that are null, undefined or empty, so no separator is left over. A
  // completed to-do isn't late, whatever its due date.
  return { text: parts.filter(Boolean).join(' · '), late: due?.late === true && !todo.completedAt }
}
