// Methods for reporting a problem. The computer adds its own details, returns a preview, and then sends the report
// itself.
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { flag, id, optional, or, record, type ShapeValue, text } from '../shapes/shapes'

export interface ProblemReport {
  id: string
  text: string
  /** The chat that the report is about. */
  threadId?: string
  feedbackContext: {
    appVersion: string
    platform: string
    language: string
    category: string
    provider: null
    model: null
  }
}

const reportPreview = record({
  description: optional(text),
  /** Details that the computer adds about itself, without secrets. May be empty. */
  context: or(text, ''),
  processedOutsideMainlandChina: or(flag, false),
})
export type ProblemReportPreview = ShapeValue<typeof reportPreview> & { description: string }

const submitResponse = record({ id: optional(id) })

export const reportsModule = {
  methods: {
    async 'server.prepareDevsReport'(
      computer: ComputerClient,
      report: ProblemReport,
    ): Promise<ProblemReportPreview> {
      const preview = await computer.query('server.prepareDevsReport', report, reportPreview)
      return { ...preview, description: preview.description ?? report.text }
    },
    'server.submitDevsReport': (computer: ComputerClient, report: ProblemReport) =>
      computer.sendWithRetry('server.submitDevsReport', report, submitResponse),
  },
} satisfies FeatureModule
