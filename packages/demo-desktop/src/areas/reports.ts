// Problem reports: what would be sent is shown first. This desktop sends nothing anywhere; it only takes them.
import type { Area } from '../service/area.ts'
import { text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'

export function reportsArea(): Area {
  const prepared = new Set<string>()
  return {
    requests: {
      'server.prepareDevsReport'(report) {
        prepared.add(text(report, 'id'))
        return {
          description: text(report, 'text'),
          context: 'Tarn 1.0.17 on Linux\n3 agents ready, 1 needs a sign-in\nLast error: none',
          processedOutsideMainlandChina: true,
        }
      },
      'server.submitDevsReport'(report) {
        const id = text(report, 'id')
        if (!prepared.has(id)) throw new Refusal('This report was not prepared.')
        return { id }
      },
    },
  }
}
