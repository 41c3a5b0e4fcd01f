// Measures how long it takes to render C4 diagrams of the size that agents usually write.
import { c4Text } from '../packages/kiva/src/testing/c4Text.ts'
import { measureRenderTime } from './measureRenderTime.ts'

export default async function measureC4Diagrams(): Promise<boolean> {
  const texts = Array.from({ length: 30 }, (_, seed) => c4Text(12, 15, seed))
  return measureRenderTime('12 elements with 15 relations', texts, 1)
}
