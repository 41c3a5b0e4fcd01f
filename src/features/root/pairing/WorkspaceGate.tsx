// Shows the workspace or the pairing screen, and a spinner until the app knows which.
import type { ReactNode } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { shellScreen } from '@/tarn/pairing/connectionStatus'
import { lazyComponent } from '@/ui/lazyComponent'
import { themedStyles, useColors } from '@/ui/theme/theme'

/**
 * Created once at module level. A lazy component made during a render would be a new type each
 * time, and React would mount the pairing screen anew.
 */
const ConnectScreen = lazyComponent(async () => (await import('./ConnectScreen')).ConnectScreen)

export function WorkspaceGate({ children }: { children: ReactNode }) {
  const { restoring, computer, pairingOpen, closePairing } = useConnection()
  switch (shellScreen({ restoring, computer, pairingOpen })) {
    case 'restoring':
      return <LoadingScreen />
    case 'workspace':
      // The children are rendered in this case only, so opening the pairing screen unmounts the
      // workspace and its local state.
      return children
    case 'pairing':
      // Going back is offered only if a computer is already paired. Otherwise there is no
      // workspace behind this screen.
      return <ConnectScreen onCancel={computer ? closePairing : undefined} whileLoading={<LoadingScreen />} />
  }
}

function LoadingScreen() {
  const styles = useStyles()
  const { content } = useColors()
  return (
    <View style={styles.waiting}>
      <ActivityIndicator size="small" color={content} />
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  waiting: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.background },
}))
