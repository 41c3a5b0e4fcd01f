// Problem reports: what would be sent is shown first. This desktop sends nothing anywhere; it only takes them.
import { isDeepStrictEqual } from 'node:util'
import type { Area } from '../service/area.ts'
import { type Fields, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'

export function reportsArea(): Area {
  const prepared = new Map<string, Fields>()
  return {
    requests: {
      'server.prepareDevsReport'(report) {
        prepared.set(text(report, 'id'), report)
        return {
          description: text(report, 'text'),
          context: 'Tarn 1.0.17 on Linux\n3 agents ready, 1 needs a sign-in\nLast error: none',
          processedOutsideMainlandChina: true,
        }
      },
      'server.submitDevsReport'(report) {
        const id = text(report, 'id')
        if (!isDeepStrictEqual(prepared.get(id), report)) throw new Refusal('This report was not prepared.')
        return { id }
      },
    },
  }
}
