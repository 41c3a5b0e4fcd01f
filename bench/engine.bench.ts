// Checks the benchmark runner itself: comparing a function with itself must result in a ratio of about 1.
import { compareSpeed } from './compareSpeed'

const rows = Array.from({ length: 2000 }, (_, i) => ({
  id: `row-${i}`,
  words: ['streamed', 'word', String(i)],
}))
const text = JSON.stringify(rows)

compareSpeed(
  'parsing a text, against itself',
  () => JSON.parse(text),
  () => JSON.parse(text),
)
