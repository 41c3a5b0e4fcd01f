// Starts the longest unit tests first. If one of them started last, the whole run would have to wait for it.
import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Tests that use a real network, or simulate whole days. */
const LONGEST_TESTS = [
  'remoteSession',
  'changedOnce',
  'texts',
  'largeCopy',
  'exactlyOnce',
  'realShell',
  'drawnLines',
  'closedChats',
  'queued',
  'message',
  'newChat',
  'toTarnbots',
  'longDay',
  'LazyRows',
  'controlStorm',
  'phoneProjects',
  'faultRun',
  'windowStorm',
  'lateMoves',
  'queueRunner',
]

const rankOf = ({ moduleId }: TestSpecification) => {
  const at = LONGEST_TESTS.findIndex(name => moduleId.includes(`/${name}.test.`))
  return at < 0 ? LONGEST_TESTS.length : at
}

export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    return (await super.sort(files)).sort((one, other) => rankOf(one) - rankOf(other))
  }
}
