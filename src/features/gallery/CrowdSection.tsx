// Thirty faces at work and thirty at rest. `bench/faces.browser.ts` measures what they cost.
import { View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { isKidFace, TARNBOT_COLORS, TARNBOT_FACES, tarnbotInk } from '@/tarn/tarnbots/faces'
import { Specimen, SpecimenRow } from './Specimen'

/** Nothing has more to draw. */
const KIDS = TARNBOT_FACES.filter(({ key }) => isKidFace(key))

/**
 * Draws one face for each pair of colour and kid face, once per status. The React key needs both
 * parts because each face returns in every colour. The testID ends in the status, face-working or
 * face-idle, so the two groups can be found separately. Changing either list changes the number of
 * faces.
 */
export function CrowdSection() {
  return (['working', 'idle'] as const).map(status => (
    <Specimen key={status} name={{ working: 'At work', idle: 'At rest' }[status]}>
      <SpecimenRow>
        {TARNBOT_COLORS.flatMap(({ key: color }) =>
          KIDS.map(({ key }) => (
            <View key={`${key} ${color}`} testID={`face-${status}`}>
              <TarnbotAvatar
                icon={key}
                color={tarnbotInk(key, color)}
                size={44}
                status={status}
                dotStatus="none"
              />
            </View>
          )),
        )}
      </SpecimenRow>
    </Specimen>
  ))
}
