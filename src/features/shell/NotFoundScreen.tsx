// Shown for an address the app does not have.
import { Link } from 'expo-router'
import { StyleSheet, Text, View } from 'react-native'

export function NotFoundScreen() {
  return (
    <View style={styles.page}>
      <Text style={styles.title}>There is nothing at this address.</Text>
      <Link href="/">
        <Text>Home</Text>
      </Link>
    </View>
  )
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 24 },
  title: { fontSize: 17, fontWeight: '600' },
})
