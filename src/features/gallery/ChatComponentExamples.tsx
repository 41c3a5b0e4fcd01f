// Examples of everything around a transcript: connection banners, other chats, search, the empty home screen, menus and
// sheets.
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { ChatFileGroups } from '@/features/chat/files/ChatFilesSheet'
import { HomeMiddle } from '@/features/chat/home/HomeMiddle'
import { ChatMenu } from '@/features/chat/menu/ChatMenu'
import { WorkingSessionsPill } from '@/features/chat/otherChats/WorkingSessionsPill'
import { RecapView } from '@/features/chat/recap/RecapSheet'
import { InChatSearchBar } from '@/features/chat/search/InChatSearchBar'
import { ShareWithGuestView } from '@/features/chat/share/ShareWithGuestView'
import { ConnectionBanner } from '@/features/connection/ConnectionBanner'
import { noProject } from '@/features/sessions/chatProject'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { SheetLayout } from '@/features/shell/frame/sessionScreenLayout'
import { radii, useColors } from '@/ui/theme/theme'
import { ComponentExample } from './ComponentExample'
import {
  SAMPLE_CHAT_SHARED_WITH_GUEST,
  SAMPLE_CHATS,
  SAMPLE_NEEDS_YOU_CARDS,
  SAMPLE_PROJECT,
  SAMPLE_TURNS_WITH_FILES,
} from './chatSamples'

/**
 * Makes the controls inert: they can be pressed, but nothing is searched, shared or opened.
 */
const noop = () => {}
/**
 * For onStop, which gets an async function; its promise resolves at once, as if stopping had
 * succeeded.
 */
const noopAsync = async () => {}

/**
 * Puts each component in its distinct states side by side, mostly with sample data. For the pill,
 * slice(-count) takes the last chats: 2 gives the final two, and 4 gives all of them if there are
 * no more than four. A single chat uses the 'floating' variant and larger counts use 'header'. The
 * home, guest and file examples each pair a filled state with an empty one.
 */
export function ChatComponentExamples() {
  return (
    <>
      <ComponentExample name="The link">
        {(['connecting', 'reconnecting', 'unreachable', 'incompatible', 'removed'] as const).map(state => (
          <ConnectionBanner key={state} state={state} />
        ))}
      </ComponentExample>
      <ComponentExample name="Other chats">
        {[1, 2, 4].map(count => (
          <WorkingSessionsPill
            key={count}
            sessions={SAMPLE_CHATS.slice(-count)}
            projects={[SAMPLE_PROJECT]}
            currentPathname="/gallery"
            onStop={noopAsync}
            variant={count === 1 ? 'floating' : 'header'}
          />
        ))}
      </ComponentExample>
      <ChatSearchExample />
      <ChatMenuExamples />
      <ComponentExample name="A new chat">
        <PageFrame height={560}>
          <HomeMiddle
            needsYouCards={SAMPLE_NEEDS_YOU_CARDS}
            projectColorOf={() => SAMPLE_PROJECT.color}
            hasProjects
            onPickProject={noop}
            project={SAMPLE_PROJECT}
          />
        </PageFrame>
        <PageFrame height={400}>
          <HomeMiddle needsYouCards={[]} projectColorOf={() => ''} hasProjects onPickProject={noop} />
        </PageFrame>
      </ComponentExample>
      <SheetExample name="A recap">
        <RecapView title="Deploy the new lamp" recap={{ state: 'loading' }} onRetry={noop} />
        <RecapView
          recap={{
            state: 'done',
            text: 'The lamp was built and copied to the harbour. It restarted and answers.',
          }}
          onRetry={noop}
        />
        <RecapView
          recap={{ state: 'failed', reason: "Can't reach your computer. Try again when it's back." }}
          onRetry={noop}
        />
      </SheetExample>
      <SheetExample name="A guest">
        <GuestShareExample share={null} />
        <GuestShareExample share={SAMPLE_CHAT_SHARED_WITH_GUEST} />
      </SheetExample>
      <SheetExample name="Files of a chat">
        <ChatFileGroups turns={SAMPLE_TURNS_WITH_FILES} onOpen={noop} />
        <ChatFileGroups turns={[]} onOpen={noop} />
      </SheetExample>
    </>
  )
}

/**
 * A null share stands for a chat that has no guest yet. The flags are fixed and the callbacks do
 * nothing, so the view stays in the state it is given. The prop type is taken from the sample
 * itself and follows its shape.
 */
function GuestShareExample({ share }: { share: typeof SAMPLE_CHAT_SHARED_WITH_GUEST | null }) {
  return (
    <ShareWithGuestView
      share={share}
      busy={false}
      isDeciding={false}
      error={null}
      onError={noop}
      onCreate={noop}
      onStop={noop}
      onDecide={noop}
    />
  )
}

/**
 * Typing works, but the results are invented: any text counts 12 matches and an empty query 0.
 * Previous and next do nothing, so the position stays where it is. Closing clears the text and
 * leaves the bar in place, since there is no screen to return to.
 */
function ChatSearchExample() {
  // Starts with a word so that the match count is visible before anything is typed.
  const [query, setQuery] = useState('lamp')
  return (
    <ComponentExample name="The search">
      <InChatSearchBar
        query={query}
        onChangeQuery={setQuery}
        matchIndex={2}
        matchCount={query ? 12 : 0}
        onPrev={noop}
        onNext={noop}
        onClose={() => setQuery('')}
      />
    </ComponentExample>
  )
}

/**
 * Unlike the examples built on samples, the first menu needs a chat and a project from the live
 * workspace, so what it shows depends on the computer that is paired.
 */
function ChatMenuExamples() {
  const { projects, sessions } = useWorkspace()
  // Takes the first chat with 'lamp' in its title. The match is case-sensitive: 'Deploy the lamp'
  // is found, 'Lamp timer' is not.
  const session = sessions.find(({ title }) => title.includes('lamp'))
  // Without a matching chat the optional chaining compares ids with undefined, so no project with
  // a real id is found.
  const project = projects.find(({ id }) => id === session?.projectId)
  // The first menu appears only when both chat and project were found. The second is always drawn,
  // with noProject(), an id that belongs to no listed chat, and no session or onSearch.
  return (
    <ComponentExample name="Menus, of a chat of the paired computer and of one that is not listed yet">
      <View style={{ flexDirection: 'row', justifyContent: 'space-between' }}>
        {session && project && (
          <ChatMenu
            project={project}
            sessionId={session.id}
            session={session}
            changedFileCount={3}
            onSearch={noop}
          />
        )}
        <ChatMenu project={noProject()} sessionId="unlisted" changedFileCount={0} />
      </View>
    </ComponentExample>
  )
}

/**
 * Gives a full-screen page a bounded height inside the gallery, 560 for the filled home and 400
 * for the empty one. The hairline border marks where the page ends.
 */
function PageFrame({ height, children }: { height: number; children: ReactNode }) {
  const { hairline } = useColors()
  return (
    <View style={{ height, borderWidth: 1, borderColor: hairline }}>
      <SheetLayout top={0}>{children}</SheetLayout>
    </View>
  )
}

/** Shows an example on a sheet's background color. */
function SheetExample({ name, children }: { name: string; children: ReactNode }) {
  // Comes from the theme hook, so the ground changes with the colour scheme. Only the top is
  // padded; the sides are left to the children.
  const { sheet } = useColors()
  return (
    <ComponentExample name={name}>
      <View style={{ paddingTop: 16, borderRadius: radii.sheet, backgroundColor: sheet }}>{children}</View>
    </ComponentExample>
  )
}
