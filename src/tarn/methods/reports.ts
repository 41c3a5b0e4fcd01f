// What screens can ask of the computer about reporting a problem. The computer adds what it knows, shows it first,
// and sends the report itself.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { LINK_TEXTS, TarnRpcError } from '../link/failures'
import { isRecord } from '../tools/payload'

export interface ProblemReport {
  id: string
  text: string
  /** The chat that it is about. */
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

export interface ReportPreview {
  description: string
  /** What the computer adds about itself, without secrets; may be empty. */
  context: string
  processedOutsideMainlandChina: boolean
}

export const reportsModule = {
  methods: {
    async 'server.prepareDevsReport'({ link }: Computer, report: ProblemReport): Promise<ReportPreview> {
      const preview = await link.request('server.prepareDevsReport', report)
      if (!isRecord(preview)) throw new TarnRpcError(LINK_TEXTS.refused)
      const { description, context, processedOutsideMainlandChina } = preview
      return {
        description: typeof description === 'string' ? description : report.text,
        context: typeof context === 'string' ? context : '',
        processedOutsideMainlandChina: processedOutsideMainlandChina === true,
      }
    },
    async 'server.submitDevsReport'({ link }: Computer, report: ProblemReport): Promise<{ id?: string }> {
      const result = await link.request('server.submitDevsReport', report)
      return isRecord(result) && typeof result.id === 'string' ? { id: result.id } : {}
    },
  },
} satisfies FeatureModule
