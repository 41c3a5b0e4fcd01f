// What is changed in a project, or in a copy of it, since the last commit.
import { Redirect, Stack, useLocalSearchParams, useRouter } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { ActivityIndicator, ScrollView, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { usePolled } from '@/features/connection/usePolled'
import { chatPlace } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { CodeHeaderTitle, HeaderBlur, HeaderButton } from '@/ui/navigation/headerPieces'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { FileNotice } from '../FileScreen'
import { FileChange } from './FileChange'

export function ChangesRoute() {
  const { projectId = '', worktreePath } = useLocalSearchParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.routeProjects)
  const project = chatPlace(projects, projectId)
  const { answer, error } = usePolled(
    'project.changes',
    project ? { projectId: project.id, ...(worktreePath && { worktreePath }) } : null,
  )
  const t = useT()
  const router = useRouter()
  const { paper, muted } = useColors()
  const header = use(HeaderHeightContext) ?? 0
  const { bottom } = useSafeAreaInsets()
  if (!project || project.container) return <Redirect href="/" />
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          headerTitle: () => (
            <CodeHeaderTitle name={t('Changes')}>
              {answer?.branch || project.branch || project.name}
            </CodeHeaderTitle>
          ),
          headerLeft: () => <HeaderButton icon="close" label={t('Close')} onPress={() => router.back()} />,
        }}
      />
      {answer && answer.files.length > 0 ? (
        <ScrollView
          contentContainerStyle={{
            paddingTop: header + space.xl,
            paddingBottom: bottom + space.xxl,
            paddingHorizontal: sizes.screenPadding,
          }}
        >
          <SettingsCard>
            {answer.files.map(file => (
              <FileChange key={file.relative} file={file} />
            ))}
          </SettingsCard>
        </ScrollView>
      ) : error ? (
        <FileNotice message={error} />
      ) : answer ? (
        <AppText tone="muted" style={{ margin: 'auto' }}>
          {t('No changes')}
        </AppText>
      ) : (
        <ActivityIndicator color={muted} style={{ flex: 1 }} />
      )}
      <HeaderBlur color={paper} />
    </View>
  )
}
