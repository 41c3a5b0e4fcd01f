/*
 * Draws tarnbots from fixed lists, by mood, by dot and by group size, and ends with a picker to
 * try. The picker writes the face and the colour into state, and the first mascot under it reads
 * both. The second mascot has a fixed face and mood, so choosing does not affect it.
 */
import { useState } from 'react'
import { FacePicker } from '@/features/roster/faces/FacePicker'
import { TarnbotMascot } from '@/features/roster/faces/TarnbotMascot'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import { DEFAULT_FACE, faceOfMember, TARNBOT_FACES, tarnbotInk } from '@/tarn/tarnbots/faces'
import type { TarnbotDot } from '@/tarn/tarnbots/signals'
import { Specimen, SpecimenRow } from './Specimen'

/**
 * Adding a kind to TarnbotDot does not cause an error here, so this list must be extended by hand.
 * The entries are also React keys.
 */
const DOTS: readonly TarnbotDot[] = ['waiting', 'error', 'working', 'completed_unread', 'unread', 'none']
/**
 * Made at module load from the full list of faces, in its order, which decides who appears in the
 * rooms below.
 */
const MEMBERS = TARNBOT_FACES.map(({ key, label }) => faceOfMember({ id: key, name: label, icon: key }))

/**
 * A room of count members is MEMBERS.slice(1, count + 1): the first face is skipped, and a count
 * of 2 gives indices 1 and 2. The label for a status is looked up in a small object, so a new
 * status needs a label there too.
 */
export function TarnbotsSection() {
  const [face, setFace] = useState(DEFAULT_FACE)
  const [color, setColor] = useState<string | null>(null)
  return (
    <>
      {(['idle', 'working', 'sleeping'] as const).map(status => (
        <Specimen key={status} name={{ idle: 'Awake', working: 'Blinking', sleeping: 'Asleep' }[status]}>
          <SpecimenRow>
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
          </SpecimenRow>
        </Specimen>
      ))}
      <Specimen name="Dots">
        <SpecimenRow>
          {DOTS.map(dot => (
            <TarnbotAvatar key={dot} color="lake" size={38} dotStatus={dot} />
          ))}
        </SpecimenRow>
      </Specimen>
      <Specimen name="Rooms">
        <SpecimenRow>
          {[1, 2, 3, 5].map(count => (
            <TarnbotGroupAvatar key={count} members={MEMBERS.slice(1, count + 1)} dotStatus="unread" />
          ))}
        </SpecimenRow>
      </Specimen>
      <Specimen name="Choosing">
        <FacePicker face={face} color={color} onFace={setFace} onColor={setColor} />
      </Specimen>
      <SpecimenRow>
        <TarnbotMascot icon={face} color={color} />
        <TarnbotMascot icon="tarnbot-kid-cat" mood="working" size={76} />
      </SpecimenRow>
    </>
  )
}
