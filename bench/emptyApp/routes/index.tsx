/*
 * Renders a page with one word and no state or styles.
 */
import { Text } from 'react-native'

export default function Page() {
  return <Text>Hello</Text>
}
