// The files that a reply attached or named.
import { Pressable, View } from 'react-native'
import type { FileEntry } from '@/tarn/conversation/types'
import { fileKind } from '@/tarn/files/kinds'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { FileBadge } from './FileBadge'
import { openFile } from './openFile'

export function FileCards({ files }: { files: readonly FileEntry[] }) {
  const styles = useStyles()
  const { inkHint } = useColors()
  return (
    <View style={{ paddingHorizontal: sizes.screenPadding, gap: space.md }}>
      {files.map(file => (
        <Pressable
          key={file.id}
          role="button"
          aria-label={file.name}
          onPress={() => openFile(file, files)}
          style={({ pressed }) => [styles.card, pressed && styles.pressed]}
        >
          <FileBadge kind={fileKind(file.name, file.mimeType)} />
          <AppText variant="uiMedium" numberOfLines={1} ellipsizeMode="middle" style={{ flex: 1 }}>
            {file.name}
          </AppText>
          <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
        </Pressable>
      ))}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    padding: space.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.panel,
  },
  pressed: { opacity: 0.7 },
}))
