// Shown for an address the app does not have.
import { Link } from 'expo-router'
import { StyleSheet, Text, View } from 'react-native'
import { useT } from '@/i18n'

export function NotFoundScreen() {
  const t = useT()
  return (
    <View style={styles.page}>
      <Text style={styles.title}>{t('There is nothing at this address.')}</Text>
      <Link href="/">
        <Text>{t('Home')}</Text>
      </Link>
    </View>
  )
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 24 },
  title: { fontSize: 17, fontWeight: '600' },
})
