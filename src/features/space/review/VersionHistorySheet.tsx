// Lists who changed a page, and when.
import { View } from 'react-native'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { tMaybe, useT } from '@/i18n'
import { spaceOperationLabelKey } from '@/tarn/space/spaceItems'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { space, tabularNums } from '@/ui/theme/theme'
import { formatAbsoluteTimestamp } from '../timestamps'
import { LoadableList } from './LoadableList'

/**
 * Both the limit of the query and the test for the note below the list. With 29 versions the note
 * is absent, with 30 it appears. If the two numbers differed, the note would come at the wrong
 * time or not at all.
 */
const MAX_VERSIONS = 30

/**
 * CommentsAndAnnotationsSheet takes the same props, so a change here affects it too.
 */
export interface VersionHistorySheetProps {
  pageId: string
  open: boolean
  onClose: () => void
}

export function VersionHistorySheet({ pageId, open, onClose }: VersionHistorySheetProps) {
  const t = useT()
  // No parameters are passed while the sheet is closed, so the page's history is only asked for
  // when it is visible.
  const { data, error, refresh } = usePolledQuery(
    'pages.versions',
    open ? { pageId, limit: MAX_VERSIONS } : null,
  )
  const versions = data?.versions ?? []
  // Unlike the comments sheet, this one tells guests apart. Any author that is neither
  // 'local-user' nor 'guest' is shown as Tarn.
  const authorName = (author: string) =>
    author === 'local-user' ? t('You') : author === 'guest' ? t('Guest') : 'Tarn'
  // An error doesn't hide versions that are already there: loading is false once there is data or
  // an error, and LoadableList shows both. The revision serves as the row's key, so it has to be
  // unique within the answer.
  return (
    <ScrollableSheet open={open} onClose={onClose} title={t('Version history')} maxHeight="78%">
      <LoadableList
        loading={!data && !error}
        error={error}
        onRetry={refresh}
        isEmpty={versions.length === 0}
        emptyText={t('No version history yet.')}
      >
        <ChoiceCard inset={space.xl}>
          {versions.map(({ page, author, createdAt, operation }) => (
            <View key={page.revision} style={ROW_STYLE}>
              <View style={{ flexDirection: 'row', gap: space.md }}>
                <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={{ flex: 1 }}>
                  {`${t('Version {n}', { n: page.revision })} · ${authorName(author)}`}
                </AppText>
                <AppText variant="secondary" tone="muted" style={tabularNums}>
                  {formatAbsoluteTimestamp(createdAt)}
                </AppText>
              </View>
              <AppText variant="secondary" tone="inkSecondary">
                {tMaybe(spaceOperationLabelKey(operation))}
              </AppText>
            </View>
          ))}
        </ChoiceCard>
        {versions.length === MAX_VERSIONS && (
          <SettingsNote>{t('Older versions are available on your computer.')}</SettingsNote>
        )}
      </LoadableList>
    </ScrollableSheet>
  )
}

const ROW_STYLE = { gap: space.xxs, paddingHorizontal: space.xl, paddingVertical: space.lg }
