// The order of the unit tests: a long one that begins last would keep everybody waiting.
import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** They wait for a real network, or play whole days. */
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
  'Rows',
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
