// Stands at every address whose screen is not built yet, so that a link never ends on an error.
import { usePathname } from 'expo-router'
import { StyleSheet, Text, View } from 'react-native'

export function UnbuiltScreen() {
  const path = usePathname()
  return (
    <View style={styles.page}>
      <Text style={styles.title}>This page isn't built yet.</Text>
      <Text>{path}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 24 },
  title: { fontSize: 17, fontWeight: '600' },
})
