// What surrounds a transcript: the state of the link, other chats, the search, the home, the menu and its sheets.
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { ChatFileGroups } from '@/features/chat/files/ChatFilesSheet'
import { HomeMiddle } from '@/features/chat/home/HomeMiddle'
import { ChatMenu } from '@/features/chat/menu/ChatMenu'
import { WorkingSessionsPill } from '@/features/chat/otherChats/WorkingSessionsPill'
import { RecapView } from '@/features/chat/recap/RecapSheet'
import { InChatSearchBar } from '@/features/chat/search/InChatSearchBar'
import { GuestShareView } from '@/features/chat/share/GuestShareView'
import { ConnectionBand } from '@/features/connection/ConnectionBand'
import { noProject } from '@/features/sessions/chatPlace'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { SheetLayout } from '@/features/shell/frame/sessionLayout'
import { radii, useColors } from '@/ui/theme/theme'
import { CHAT_FILES, GUEST_SHARE, LIGHTHOUSE, NEEDS_YOU, OTHER_CHATS } from './chatSamples'
import { Specimen } from './Specimen'

/**
 * Fills required callbacks, so that these views can be shown without a chat behind them.
 */
const nothing = () => {}
/**
 * The async counterpart, given to onStop: awaiting it finishes without any work and never rejects.
 */
const done = async () => {}

/**
 * Goes through the states by hand: five for the link, three for a recap, and a full and an empty
 * version of the home, the guest sheet and the file list. The pills take their chats from the end
 * of OTHER_CHATS, so a count of 1 shows just the last one, and the longer rows include it again.
 * `as const` keeps the link states as literal types, which lets the compiler check them against
 * the band's prop.
 */
export function ChatSection() {
  return (
    <>
      <Specimen name="The link">
        {(['connecting', 'reconnecting', 'unreachable', 'incompatible', 'removed'] as const).map(state => (
          <ConnectionBand key={state} state={state} />
        ))}
      </Specimen>
      <Specimen name="Other chats">
        {[1, 2, 4].map(count => (
          <WorkingSessionsPill
            key={count}
            sessions={OTHER_CHATS.slice(-count)}
            projects={[LIGHTHOUSE]}
            currentPathname="/gallery"
            onStop={done}
            variant={count === 1 ? 'floating' : 'header'}
          />
        ))}
      </Specimen>
      <Search />
      <Menus />
      <Specimen name="A new chat">
        <Page height={560}>
          <HomeMiddle
            cards={NEEDS_YOU}
            colorOf={() => LIGHTHOUSE.color}
            hasProjects
            onPickProject={nothing}
            project={LIGHTHOUSE}
          />
        </Page>
        <Page height={400}>
          <HomeMiddle cards={[]} colorOf={() => ''} hasProjects onPickProject={nothing} />
        </Page>
      </Specimen>
      <Sheet name="A recap">
        <RecapView title="Deploy the new lamp" recap={{ state: 'loading' }} onRetry={nothing} />
        <RecapView
          recap={{
            state: 'done',
            text: 'The lamp was built and copied to the harbour. It restarted and answers.',
          }}
          onRetry={nothing}
        />
        <RecapView
          recap={{ state: 'failed', reason: "Can't reach your computer. Try again when it's back." }}
          onRetry={nothing}
        />
      </Sheet>
      <Sheet name="A guest">
        <Share share={null} />
        <Share share={GUEST_SHARE} />
      </Sheet>
      <Sheet name="Files of a chat">
        <ChatFileGroups turns={CHAT_FILES} onOpen={nothing} />
        <ChatFileGroups turns={[]} onOpen={nothing} />
      </Sheet>
    </>
  )
}

/**
 * Draws the same view for both cases, with null for no share and GUEST_SHARE for an existing one.
 * Since busy and deciding stay false and error stays null, the two differ only by the share.
 */
function Share({ share }: { share: typeof GUEST_SHARE | null }) {
  return (
    <GuestShareView
      share={share}
      busy={false}
      deciding={false}
      error={null}
      onError={nothing}
      onCreate={nothing}
      onStop={nothing}
      onDecide={nothing}
    />
  )
}

/**
 * The query is real state, while the matches are faked from it: 'lamp' reports 12, and deleting
 * the last letter reports 0. The matchIndex is a constant, so the arrows do not move it.
 */
function Search() {
  // The initial text makes the bar open with results; onClose resets it to an empty string, which
  // also brings the count to 0.
  const [query, setQuery] = useState('lamp')
  return (
    <Specimen name="The search">
      <InChatSearchBar
        query={query}
        onChangeQuery={setQuery}
        matchIndex={2}
        matchCount={query ? 12 : 0}
        onPrev={nothing}
        onNext={nothing}
        onClose={() => setQuery('')}
      />
    </Specimen>
  )
}

/**
 * Compares a menu for a listed chat with one for a chat the workspace does not know. The listed
 * one comes from useWorkspace and not from chatSamples, so it is absent until a suitable chat has
 * been loaded.
 */
function Menus() {
  const { projects, sessions } = useWorkspace()
  // `find` stops at the first match in the order of the workspace, and `includes` respects case,
  // so a title with only 'Lamp' is passed over.
  const session = sessions.find(({ title }) => title.includes('lamp'))
  // Looked up by id, because the menu wants the whole project while the session holds just its
  // projectId.
  const project = projects.find(({ id }) => id === session?.projectId)
  // Both lookups can fail independently, for example when a chat's project is not in the list,
  // hence the double check. With the first menu left out, space-between puts the remaining one at
  // the start of the row.
  return (
    <Specimen name="Menus, of a chat of the paired computer and of one that is not listed yet">
      <View style={{ flexDirection: 'row', justifyContent: 'space-between' }}>
        {session && project && (
          <ChatMenu
            project={project}
            sessionId={session.id}
            session={session}
            changed={3}
            onSearch={nothing}
          />
        )}
        <ChatMenu project={noProject()} sessionId="unlisted" changed={0} />
      </View>
    </Specimen>
  )
}

/**
 * Lends SheetLayout a screen of fixed size: the outer View sets the height, and `top={0}` asks for
 * no space at the top, as there is no header above it here.
 */
function Page({ height, children }: { height: number; children: ReactNode }) {
  const { hairline } = useColors()
  return (
    <View style={{ height, borderWidth: 1, borderColor: hairline }}>
      <SheetLayout top={0}>{children}</SheetLayout>
    </View>
  )
}

/** The ground that its content has in a sheet. */
function Sheet({ name, children }: { name: string; children: ReactNode }) {
  // Taken from the current palette, so the content can be judged against the sheet colour in
  // either scheme. The rounding applies to all corners, as the block stands free in the gallery.
  const { sheet } = useColors()
  return (
    <Specimen name={name}>
      <View style={{ paddingTop: 16, borderRadius: radii.sheet, backgroundColor: sheet }}>{children}</View>
    </Specimen>
  )
}
