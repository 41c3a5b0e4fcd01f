// Pages to choose the model of a Tarnbot and the options of that model.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useState } from 'react'
import { View } from 'react-native'
import { ModelOptions } from '@/features/models/picker/ModelOptions'
import { ModelList, type ModelPickerSubpage } from '@/features/models/picker/ModelPickerView'
import { tarnbotConversationId } from '@/features/sessions/useWorkspace'
import { FloatingSearchField } from '@/features/shell/frame/FloatingSearchField'
import { SheetLayout } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'

/**
 * Connects the shared model picker to a Tarnbot. Both pages turn the tarnbotId from the route into
 * the id of its conversation and pass that as the session, so the picker components need no
 * Tarnbot-specific code here.
 */
function useRouteConversationId(): string {
  const { tarnbotId = '' } = useRouteParams<{ tarnbotId?: string }>()
  return tarnbotConversationId(tarnbotId)
}

export function TarnbotModelScreen() {
  const t = useT()
  const sessionId = useRouteConversationId()
  // ModelList reports its open subpage here, because the header and the search field are outside
  // the list. Undefined means the main list is showing; only then is the search field rendered.
  const [subpage, setSubpage] = useState<ModelPickerSubpage | undefined>()
  const [query, setQuery] = useState('')
  const headerHeight = use(HeaderHeightContext) ?? 0
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          title: subpage?.title ?? t('Models'),
          headerTitleAlign: 'center',
          // An open subpage handles Back with its own onBack. Without one, the button leaves the
          // screen.
          headerLeft: () => <BackOrCloseButton back onPress={subpage?.onBack ?? leaveScreen} />,
        }}
      />
      <SheetLayout top={headerHeight}>
        <ModelList sessionId={sessionId} query={query} onSubpageChange={setSubpage} />
        {!subpage && (
          <FloatingSearchField
            value={query}
            onChangeText={setQuery}
            placeholder={t('Find a model')}
            background="sheet"
          />
        )}
      </SheetLayout>
    </View>
  )
}

export function TarnbotModelOptionsScreen() {
  return <ModelOptions sessionId={useRouteConversationId()} />
}
