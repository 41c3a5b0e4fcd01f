// Problem reports. The app shows what a report contains before the user submits it. The demo desktop accepts reports,
// but doesn't send them anywhere.
import { isDeepStrictEqual } from 'node:util'
import type { ApiEndpoints } from '../service/endpoints.ts'
import { type JsonObject, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'

export function problemReportEndpoints(): ApiEndpoints {
  const preparedReports = new Map<string, JsonObject>()
  return {
    requests: {
      'server.prepareDevsReport'(report) {
        preparedReports.set(readTextField(report, 'id'), report)
        return {
          description: readTextField(report, 'text'),
          context: 'Tarn 1.0.17 on Linux\n3 agents ready, 1 needs a sign-in\nLast error: none',
          processedOutsideMainlandChina: true,
        }
      },
      'server.submitDevsReport'(report) {
        const id = readTextField(report, 'id')
        if (!isDeepStrictEqual(preparedReports.get(id), report))
          throw new RequestError('This report was not prepared.')
        return { id }
      },
    },
  }
}
