// Shows 30 animated and 30 still Tarnbot faces. `bench/faces.browser.ts` measures how expensive they are to render.
import { View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { isKidFace, TARNBOT_COLORS, TARNBOT_FACES, tarnbotInk } from '@/tarn/tarnbots/tarnbotAvatarsAndColors'
import { ComponentExample, ComponentExampleRow } from './ComponentExample'

/** These faces are the most expensive ones to render. */
const KID_FACES = TARNBOT_FACES.filter(({ key }) => isKidFace(key))

export function ManyTarnbotFacesExample() {
  return (['working', 'idle'] as const).map(status => (
    <ComponentExample key={status} name={{ working: 'At work', idle: 'At rest' }[status]}>
      <ComponentExampleRow>
        {TARNBOT_COLORS.flatMap(({ key: color }) =>
          KID_FACES.map(({ key }) => (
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
      </ComponentExampleRow>
    </ComponentExample>
  ))
}
