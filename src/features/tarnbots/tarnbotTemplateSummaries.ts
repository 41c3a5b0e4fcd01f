// Icons and descriptions of the templates for new Tarnbots.
import type { TextKey } from '@/i18n'
import type { TarnbotTemplate } from '@/tarn/tarnbots/tarnbotTemplates'
import type { IconName } from '@/ui/icons/Icon'

/**
 * Keyed by the template ids, so a new id without an entry here is a type error. The summaries are
 * text keys, to be translated where they are shown.
 */
export const TEMPLATE_GOALS: Readonly<Record<TarnbotTemplate['id'], { icon: IconName; summary: TextKey }>> = {
  personal: { icon: 'sparkle', summary: 'Research, write, plan, and keep track of what matters.' },
  research: { icon: 'globe', summary: 'Follow questions through to evidence and useful conclusions.' },
  projects: { icon: 'layers', summary: 'Coordinate work across projects and bring back the results.' },
}
