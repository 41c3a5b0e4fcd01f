/*
 * Shows tarnbot faces in their moods, with their dots, in groups and in a picker. Most examples
 * are drawn from fixed lists. The picker and the first mascot below it share the chosen face and
 * colour, so a choice made in one appears at once in the other.
 */
import { useState } from 'react'
import { FacePicker } from '@/features/roster/faces/FacePicker'
import { TarnbotMascot } from '@/features/roster/faces/TarnbotMascot'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import {
  DEFAULT_FACE,
  faceOfMember,
  TARNBOT_FACES,
  tarnbotInk,
} from '@/tarn/tarnbots/tarnbotAvatarsAndColors'
import type { StatusDotKind } from '@/tarn/tarnbots/tarnbotStatusDotsAndAlerts'
import { ComponentExample, ComponentExampleRow } from './ComponentExample'

/**
 * The type rejects a misspelt kind but does not demand completeness: a kind added to StatusDotKind
 * has to be added here by hand to be shown.
 */
const DOT_STATUSES: readonly StatusDotKind[] = [
  'waiting',
  'error',
  'working',
  'completed_unread',
  'unread',
  'none',
]
/**
 * Built once, when the module loads. The face's key serves as both member id and icon.
 */
const MEMBERS = TARNBOT_FACES.map(({ key, label }) => faceOfMember({ id: key, name: label, icon: key }))

/**
 * Groups start at index 1 and so leave out the first face: a count of 3 takes indices 1, 2 and 3.
 * The largest, 5, needs six faces in the list; with fewer, slice returns a smaller group without
 * an error.
 */
export function TarnbotFaceExamples() {
  const [face, setFace] = useState(DEFAULT_FACE)
  // Starts as null, with no colour picked; the picker and the mascot receive that null unchanged.
  const [color, setColor] = useState<string | null>(null)
  return (
    <>
      {(['idle', 'working', 'sleeping'] as const).map(status => (
        <ComponentExample
          key={status}
          name={{ idle: 'Awake', working: 'Blinking', sleeping: 'Asleep' }[status]}
        >
          <ComponentExampleRow>
            {TARNBOT_FACES.map(({ key }) => (
              <TarnbotAvatar
                key={key}
                icon={key}
                color={tarnbotInk(key, null)}
                size={46}
                status={status}
                dotStatus="none"
              />
            ))}
          </ComponentExampleRow>
        </ComponentExample>
      ))}
      <ComponentExample name="Dots">
        <ComponentExampleRow>
          {DOT_STATUSES.map(dot => (
            <TarnbotAvatar key={dot} color="lake" size={38} dotStatus={dot} />
          ))}
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Rooms">
        <ComponentExampleRow>
          {[1, 2, 3, 5].map(count => (
            <TarnbotGroupAvatar key={count} members={MEMBERS.slice(1, count + 1)} dotStatus="unread" />
          ))}
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Choosing">
        <FacePicker face={face} color={color} onFace={setFace} onColor={setColor} />
      </ComponentExample>
      <ComponentExampleRow>
        <TarnbotMascot icon={face} color={color} />
        <TarnbotMascot icon="tarnbot-kid-cat" mood="working" size={76} />
      </ComponentExampleRow>
    </>
  )
}
