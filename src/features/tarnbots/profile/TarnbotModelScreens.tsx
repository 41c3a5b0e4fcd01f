// The model that a Tarnbot thinks with, and that model's options.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useState } from 'react'
import { View } from 'react-native'
import { ModelOptions } from '@/features/models/picker/ModelOptions'
import { ModelList, type PickerSubpage } from '@/features/models/picker/ModelPickerView'
import { tarnbotConversationId } from '@/features/sessions/useWorkspace'
import { FloatingSearch } from '@/features/shell/frame/FloatingSearch'
import { SheetLayout } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'

function useConversationOfRoute(): string {
  const { tarnbotId = '' } = useAddressParams<{ tarnbotId?: string }>()
  return tarnbotConversationId(tarnbotId)
}

export function TarnbotModelScreen() {
  const t = useT()
  const sessionId = useConversationOfRoute()
  const [subpage, setSubpage] = useState<PickerSubpage | undefined>()
  const [query, setQuery] = useState('')
  const headerHeight = use(HeaderHeightContext) ?? 0
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          title: subpage?.title ?? t('Models'),
          headerTitleAlign: 'center',
          headerLeft: () => <LeaveButton back onPress={subpage?.onBack ?? leaveScreen} />,
        }}
      />
      <SheetLayout top={headerHeight}>
        <ModelList sessionId={sessionId} query={query} onSubpageChange={setSubpage} />
        {!subpage && (
          <FloatingSearch
            value={query}
            onChangeText={setQuery}
            placeholder={t('Find a model')}
            ground="sheet"
          />
        )}
      </SheetLayout>
    </View>
  )
}

export function TarnbotModelOptionsScreen() {
  return <ModelOptions sessionId={useConversationOfRoute()} />
}
