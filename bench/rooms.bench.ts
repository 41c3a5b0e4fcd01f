// While Tarnbots talk in a room, the app requests the room every second, and the response contains all messages.
// Processing it must take less than a frame. The baseline, a search through all messages, takes a slow phone about a
// millisecond.
import { readValue } from '@/tarn/shapes/shapes'
import { phoneRoomView } from '@/tarn/tarnbots/chatRoomData'
import { RoomCache } from '@/tarn/tarnbots/roomCache'
import { compareSpeed } from './compareSpeed'

const LINES = 500
const SENTENCE = 'The shutter needs a new seal before the next storm, and the oil is ordered for Thursday. '
const members = ['ada', 'moth', 'miso'].map(id => ({ id, name: id, icon: null, color: null, threadId: id }))

/** JSON, so that every response consists of new objects, as in the app. */
function createResponse(replyText: string) {
  const lines = Array.from({ length: LINES }, (_, at) => ({
    id: `line-${at}`,
    ...(at % 4 > 0 && { senderId: members[at % 3]?.id }),
    text: `${at}. ${SENTENCE.repeat(1 + (at % 3))}`,
    attachments: [],
    createdAt: new Date(Date.UTC(2026, 0, 1, 0, at)).toISOString(),
  }))
  const message = { id: 'reply', text: replyText, createdAt: '2026-02-01T00:00:00.000Z', streaming: true }
  const room = { id: 'room', name: 'Watch', responder: 'lead', createdAt: '2026-01-01', members, lines }
  return JSON.stringify({ room, replies: [{ memberId: 'ada', message }] })
}

let rooms = new RoomCache()
const readRoom = (detail: unknown) => {
  const room = readValue(rooms.roomDetailShape('room'), detail, 'bench')
  if (room) rooms.reuseUnchangedRoomView({ ...phoneRoomView(room), question: null })
}
/** Parsed before the measurement, because JSON parsing is native code and takes the same time in any case. */
const responses = ['One', 'One more word'].flatMap(text => [
  JSON.parse(createResponse(text)),
  JSON.parse(createResponse(text)),
])
const lines: { text: string }[] = responses[0].room.lines
let polls = 0

compareSpeed(
  `a room of ${LINES} lines in which a word was written, against one look at each line`,
  () => lines.filter(({ text }) => text.includes('fog horn')),
  () => readRoom(responses[polls++ % 2]),
  { maxRatio: 15 },
)
compareSpeed(
  `a room of ${LINES} lines in which nothing was written, against one look at each line`,
  () => lines.filter(({ text }) => text.includes('fog horn')),
  () => readRoom(responses[2 + (polls++ % 2)]),
  { maxRatio: 15 },
)
compareSpeed(
  `a room of ${LINES} lines that is opened, against one look at each line`,
  () => lines.filter(({ text }) => text.includes('fog horn')),
  () => {
    rooms = new RoomCache()
    readRoom(responses[0])
  },
  { maxRatio: 30 },
)
