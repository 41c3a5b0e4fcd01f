// Pictures on the whole screen, one beside the other.
import { Stack } from 'expo-router'
import { useState } from 'react'
import { useWindowDimensions, View } from 'react-native'
import { useT } from '@/i18n'
import { StatusBar } from '@/platform/systemBars'
import { List } from '@/ui/lists/List'
import { CodeHeaderTitle } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { AppText } from '@/ui/text/AppText'
import { space, VIEWER_COLORS } from '@/ui/theme/theme'
import { viewedImages } from '../openFile'
import { ViewerBar } from './ViewerBar'
import { ViewerPage } from './ViewerPage'

export function ViewerRoute() {
  const t = useT()
  const window = useWindowDimensions()
  const [stage, setStage] = useState<{ width: number; height: number } | null>(null)
  const [{ files, index: first }] = useState(viewedImages)
  const [index, setIndex] = useState(Math.max(0, Math.min(first, files.length - 1)))
  const [bare, setBare] = useState(false)
  const { width, height } = stage ?? window
  const file = files[index]

  return (
    <View
      style={{ flex: 1, backgroundColor: VIEWER_COLORS.background }}
      onLayout={({ nativeEvent: { layout } }) => setStage({ width: layout.width, height: layout.height })}
    >
      <Stack.Screen
        options={{
          headerShown: !bare,
          headerTitleAlign: 'center',
          headerTitle: () => (
            <CodeHeaderTitle light name={file?.name ?? ''}>
              {files.length > 1 && `${index + 1} / ${files.length}`}
            </CodeHeaderTitle>
          ),
          headerLeft: () => <LeaveButton light onPress={leaveScreen} />,
        }}
      />
      <StatusBar style="light" hidden={bare} animated />
      {file ? (
        <>
          <List
            // Pages of another width begin elsewhere: a turned phone starts anew at the same picture.
            key={width}
            style={{ flex: 1 }}
            data={files}
            keyExtractor={({ id }) => id}
            horizontal
            pagingEnabled
            showsHorizontalScrollIndicator={false}
            initialScrollIndex={index}
            initialNumToRender={1}
            windowSize={3}
            getItemLayout={(_, at) => ({ length: width, offset: width * at, index: at })}
            scrollEventThrottle={32}
            onScroll={({ nativeEvent }) => {
              const at = Math.round(nativeEvent.contentOffset.x / width)
              if (files[at]) setIndex(at)
            }}
            renderItem={({ item }) => (
              <ViewerPage
                file={item}
                width={width}
                height={height}
                onToggleChrome={() => setBare(!bare)}
                onSwipeDownClose={leaveScreen}
              />
            )}
          />
          {!bare && <ViewerBar file={file} />}
        </>
      ) : (
        <View style={{ flex: 1, justifyContent: 'center', padding: space.xxl }}>
          <AppText style={{ color: VIEWER_COLORS.content, textAlign: 'center' }}>
            {t('This picture is no longer open.')}
          </AppText>
        </View>
      )}
    </View>
  )
}
