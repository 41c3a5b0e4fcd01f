// Everything the gallery shows: one file a family, one line here.
import type { ComponentType } from 'react'
import { ArtworkSection } from './ArtworkSection'
import { ChatSection } from './ChatSection'
import { ColorsSection } from './ColorsSection'
import { ComposerSection } from './ComposerSection'
import { ControlsSection } from './ControlsSection'
import { CrowdSection } from './CrowdSection'
import { DocumentsSection } from './DocumentsSection'
import { FaultsSection } from './FaultsSection'
import { IconsSection } from './IconsSection'
import { MarkdownSection, StreamingSection } from './MarkdownSection'
import { MessagesSection } from './MessagesSection'
import { ModelsSection } from './ModelsSection'
import { PairingSection } from './PairingSection'
import { QuestionsSection } from './QuestionsSection'
import { SheetsSection } from './SheetsSection'
import { SurfacesSection } from './SurfacesSection'
import { TarnbotsSection } from './TarnbotsSection'
import { TaskFormSection } from './TaskFormSection'
import { TasksSection } from './TasksSection'
import { TranscriptSection } from './TranscriptSection'
import { TurnCardsSection } from './TurnCardsSection'
import { UsageSection } from './UsageSection'
import { WorkSection } from './WorkSection'

/**
 * One row of the list below. The id and the title are independent: the section with the id 'runs'
 * is titled 'Tasks, runs and to-dos'.
 */
export interface GallerySection {
  /** Its part of the address: /gallery?section=icons */
  id: string
  /**
   * Text for people, which can be reworded freely; the address depends on the id alone.
   */
  title: string
  /**
   * The component itself, not a rendered element, so listing a section doesn't render it. The
   * capital letter lets it be used directly as a JSX tag after destructuring; a lower-case name
   * would be taken for a built-in element. It must work without props.
   */
  Section: ComponentType
}

/**
 * A new section needs an import above and a row here. Nothing checks that ids are unique, so look
 * before adding one. Changing an id changes the section's address. Ids don't always follow the
 * component names: 'tasks' shows TaskFormSection, while 'runs' shows TasksSection. The order of
 * the rows is the order in which a loop over the list meets them.
 */
export const GALLERY_SECTIONS: readonly GallerySection[] = [
  { id: 'colors', title: 'Colours and type', Section: ColorsSection },
  { id: 'icons', title: 'Icons', Section: IconsSection },
  { id: 'surfaces', title: 'Surfaces', Section: SurfacesSection },
  { id: 'sheets', title: 'Sheets and dialogs', Section: SheetsSection },
  { id: 'artwork', title: 'Artwork', Section: ArtworkSection },
  { id: 'tarnbots', title: 'Faces of Tarnbots', Section: TarnbotsSection },
  { id: 'crowd', title: 'Many Tarnbots', Section: CrowdSection },
  { id: 'controls', title: 'Menus, settings and forms', Section: ControlsSection },
  { id: 'faults', title: "What can't be drawn", Section: FaultsSection },
  { id: 'composer', title: 'Composer', Section: ComposerSection },
  { id: 'chat', title: 'Around a chat', Section: ChatSection },
  { id: 'questions', title: 'What agents ask', Section: QuestionsSection },
  { id: 'models', title: 'Models and accounts', Section: ModelsSection },
  { id: 'tasks', title: 'Scheduled tasks', Section: TaskFormSection },
  { id: 'runs', title: 'Tasks, runs and to-dos', Section: TasksSection },
  { id: 'usage', title: 'Usage', Section: UsageSection },
  { id: 'documents', title: 'Pages and tables', Section: DocumentsSection },
  { id: 'pairing', title: 'Pairing', Section: PairingSection },
  { id: 'markdown', title: 'What agents write', Section: MarkdownSection },
  { id: 'streaming', title: 'As it arrives', Section: StreamingSection },
  { id: 'messages', title: 'What is said in a chat', Section: MessagesSection },
  { id: 'work', title: 'What agents do', Section: WorkSection },
  { id: 'transcript', title: 'A long chat', Section: TranscriptSection },
  { id: 'turns', title: 'What turns bring, and how they end', Section: TurnCardsSection },
]
