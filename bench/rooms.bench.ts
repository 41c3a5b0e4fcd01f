// A room is asked for every second while its Tarnbots talk, and the answer holds all that was ever said there. Reading
// it must stay within a frame, against one look at each line, which takes a slow phone about a millisecond.
import { read } from '@/tarn/shapes/shapes'
import { HeldRooms } from '@/tarn/tarnbots/heldRooms'
import { phoneRoomView } from '@/tarn/tarnbots/rooms'
import { compare } from './measure'

const LINES = 500
const SAID = 'The shutter needs a new seal before the next storm, and the oil is ordered for Thursday. '
const members = ['ada', 'moth', 'miso'].map(id => ({ id, name: id, icon: null, color: null, threadId: id }))

/** As it comes over the link: every time a new object. */
function answer(streamed: string) {
  const lines = Array.from({ length: LINES }, (_, at) => ({
    id: `line-${at}`,
    ...(at % 4 > 0 && { senderId: members[at % 3]?.id }),
    text: `${at}. ${SAID.repeat(1 + (at % 3))}`,
    attachments: [],
    createdAt: new Date(Date.UTC(2026, 0, 1, 0, at)).toISOString(),
  }))
  const message = { id: 'reply', text: streamed, createdAt: '2026-02-01T00:00:00.000Z', streaming: true }
  const room = { id: 'room', name: 'Watch', responder: 'lead', createdAt: '2026-01-01', members, lines }
  return JSON.stringify({ room, replies: [{ memberId: 'ada', message }] })
}

let rooms = new HeldRooms()
const view = (detail: unknown) => {
  const sound = read(rooms.shapeOf('room'), detail, 'bench')
  if (sound) rooms.view({ ...phoneRoomView(sound), question: null })
}
/** Parsed before: the engine does that in its own code, whatever becomes of it. */
const answers = ['One', 'One more word'].flatMap(text => [JSON.parse(answer(text)), JSON.parse(answer(text))])
const lines: { text: string }[] = answers[0].room.lines
let polls = 0

compare(
  `a room of ${LINES} lines in which a word was written, against one look at each line`,
  () => lines.filter(({ text }) => text.includes('fog horn')),
  () => view(answers[polls++ % 2]),
  { atMost: 15 },
)
compare(
  `a room of ${LINES} lines in which nothing was written, against one look at each line`,
  () => lines.filter(({ text }) => text.includes('fog horn')),
  () => view(answers[2 + (polls++ % 2)]),
  { atMost: 15 },
)
compare(
  `a room of ${LINES} lines that is opened, against one look at each line`,
  () => lines.filter(({ text }) => text.includes('fog horn')),
  () => {
    rooms = new HeldRooms()
    view(answers[0])
  },
  { atMost: 30 },
)
