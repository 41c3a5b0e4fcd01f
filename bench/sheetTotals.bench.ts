// Opening a large spreadsheet must not take much longer than parsing its JSON, even if every row has a total, or each
// total covers all rows above.
import { parseWorkbookFromContent } from '@/tarn/space/sheets/workbook'
import { compareSpeed } from './compareSpeed'

const ROWS = 500
const COLUMNS = 60
const LAST = 'BG'

const TOTALS: Record<string, (row: number) => string> = {
  'one for each row': row => `=SUM(A${row}:${LAST}${row})`,
  'each over all that stands above': row => `=SUM(A1:${LAST}${row})`,
}

for (const [name, total] of Object.entries(TOTALS)) {
  const cells = Array.from({ length: ROWS * COLUMNS }, (_, at) => {
    const [r, c] = [Math.floor(at / COLUMNS), at % COLUMNS]
    return c === COLUMNS - 1 ? { r, c, f: total(r + 1) } : { r, c, v: at % 97 }
  })
  const text = JSON.stringify({ sheets: [{ id: 'a', name: 'A', cells }] })
  const last = parseWorkbookFromContent(text).sheets[0]?.rows.at(-1)?.at(-1)
  if (!Number(last)) throw new Error(`a total is missing: ${last}`)
  compareSpeed(
    `500 × 60 cells with 500 totals, ${name}, against reading the data`,
    () => void JSON.parse(text),
    () => void parseWorkbookFromContent(text),
    { maxRatio: 5 },
  )
}
