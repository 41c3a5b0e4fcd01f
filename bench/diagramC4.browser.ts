// Architectures: what agents draw.
import { c4Text } from '../packages/kiva/src/testing/c4Text.ts'
import { measureDrawings } from './drawings.ts'

export default async function measureArchitectures(): Promise<boolean> {
  const texts = Array.from({ length: 30 }, (_, seed) => c4Text(12, 15, seed))
  return measureDrawings('12 elements with 15 relations', texts, 1)
}
