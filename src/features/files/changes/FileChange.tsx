// A changed file as a row: what happened to it, and how many lines came and went.
import { useRouter } from 'expo-router'
import { Pressable, View } from 'react-native'
import { useDiffTheme } from '@/features/code/diffTheme'
import type { ChangedFile } from '@/tarn/files/unifiedPatch'
import { FileTypeIcon } from '@/ui/files/FileTypeIcon'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { splitPath } from '../splitPath'
import { ChangedLineCounts, STATUS_LETTER } from './counts'
import { keepDiff } from './keptDiffs'

export function FileChange({ file }: { file: ChangedFile }) {
  const styles = useStyles()
  const router = useRouter()
  const { status } = useDiffTheme()
  const { inkHint } = useColors()
  const { name, dir } = splitPath(file.relative)
  const hasDiff = file.lines.length > 0
  const open = () => router.push({ pathname: '/diff', params: { id: keepDiff(file) } })
  return (
    <Pressable
      role="button"
      aria-label={file.relative}
      disabled={!hasDiff}
      onPress={open}
      style={({ pressed }) => [styles.row, pressed && { opacity: 0.6 }]}
    >
      <FileTypeIcon name={name} isDir={false} size={sizes.iconSm} />
      <View style={styles.names}>
        <AppText tone="ink" numberOfLines={1}>
          {name}
        </AppText>
        <AppText variant="caption" tone="muted" numberOfLines={1}>
          {dir || '/'}
        </AppText>
      </View>
      <AppText variant="caption" style={tabularNums}>
        <ChangedLineCounts file={file} />
      </AppText>
      <AppText variant="caption" style={[styles.letter, { color: status[file.status] }]}>
        {STATUS_LETTER[file.status]}
      </AppText>
      <View style={{ width: 16 }}>{hasDiff && <Icon name="chevronRight" size={16} color={inkHint} />}</View>
    </Pressable>
  )
}

const useStyles = themedStyles(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.row,
    paddingVertical: space.sm,
  },
  names: { flex: 1, minWidth: 0 },
  letter: { width: 14, fontFamily: 'monospace', textAlign: 'center' },
}))
