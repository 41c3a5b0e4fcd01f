// All sections of the gallery. Each one shows a family of components and has its own file.
import type { ComponentType } from 'react'
import { AgentQuestionExamples } from './AgentQuestionExamples'
import { ArtworkExamples } from './ArtworkExamples'
import { BasicComponentExamples } from './BasicComponentExamples'
import { ChatComponentExamples } from './ChatComponentExamples'
import { ColorExamples } from './ColorExamples'
import { ComposerExamples } from './ComposerExamples'
import { DocumentPreviewExamples } from './DocumentPreviewExamples'
import { IconExamples } from './IconExamples'
import { ManyTarnbotFacesExample } from './ManyTarnbotFacesExample'
import { MarkdownExamples, StreamingMarkdownExample } from './MarkdownExamples'
import { MenuAndFormExamples } from './MenuAndFormExamples'
import { MessageExamples } from './MessageExamples'
import { ModelPickerExamples } from './ModelPickerExamples'
import { PairingScreenExamples } from './PairingScreenExamples'
import { RenderErrorExamples } from './RenderErrorExamples'
import { SheetAndDialogExamples } from './SheetAndDialogExamples'
import { TarnbotFaceExamples } from './TarnbotFaceExamples'
import { TaskComponentExamples } from './TaskComponentExamples'
import { TaskFormExamples } from './TaskFormExamples'
import { TranscriptExamples } from './TranscriptExamples'
import { TurnCardExamples } from './TurnCardExamples'
import { UsageLimitExamples } from './UsageLimitExamples'
import { WorkStepExamples } from './WorkStepExamples'

/**
 * Describes one section to whoever lists or opens it. The component is stored along with its
 * address and heading, so a new section needs an import and one entry in the list below, and
 * nothing else in this module.
 */
export interface ComponentGallerySection {
  /** Value of the route parameter `section`, for example "icons" in /gallery?section=icons. */
  id: string
  /**
   * The heading for readers. It is independent of the id, as "controls" with "Menus, settings and
   * forms" shows, so it can be reworded without breaking a route.
   */
  title: string
  /**
   * The component itself and not a rendered element, so nothing of a section is mounted by being
   * in the list. It is typed without props of its own, which means that a section has to bring its
   * own sample data and state.
   */
  Section: ComponentType
}

/**
 * Ids must be unique and should stay as they are, since routes refer to them; a repeated id would
 * make the route ambiguous. They don't follow the component names: "tasks" is TaskFormExamples,
 * while "runs" is TaskComponentExamples. The markdown module supplies two entries, "markdown" for
 * finished text and "streaming" for text as it arrives. The type makes the array read-only, so
 * code that wants another order has to sort a copy.
 */
export const COMPONENT_GALLERY_SECTIONS: readonly ComponentGallerySection[] = [
  { id: 'colors', title: 'Colours and type', Section: ColorExamples },
  { id: 'icons', title: 'Icons', Section: IconExamples },
  { id: 'surfaces', title: 'Surfaces', Section: BasicComponentExamples },
  { id: 'sheets', title: 'Sheets and dialogs', Section: SheetAndDialogExamples },
  { id: 'artwork', title: 'Artwork', Section: ArtworkExamples },
  { id: 'tarnbots', title: 'Faces of Tarnbots', Section: TarnbotFaceExamples },
  { id: 'crowd', title: 'Many Tarnbots', Section: ManyTarnbotFacesExample },
  { id: 'controls', title: 'Menus, settings and forms', Section: MenuAndFormExamples },
  { id: 'faults', title: "What can't be drawn", Section: RenderErrorExamples },
  { id: 'composer', title: 'Composer', Section: ComposerExamples },
  { id: 'chat', title: 'Around a chat', Section: ChatComponentExamples },
  { id: 'questions', title: 'What agents ask', Section: AgentQuestionExamples },
  { id: 'models', title: 'Models and accounts', Section: ModelPickerExamples },
  { id: 'tasks', title: 'Scheduled tasks', Section: TaskFormExamples },
  { id: 'runs', title: 'Tasks, runs and to-dos', Section: TaskComponentExamples },
  { id: 'usage', title: 'Usage', Section: UsageLimitExamples },
  { id: 'documents', title: 'Pages and tables', Section: DocumentPreviewExamples },
  { id: 'pairing', title: 'Pairing', Section: PairingScreenExamples },
  { id: 'markdown', title: 'What agents write', Section: MarkdownExamples },
  { id: 'streaming', title: 'As it arrives', Section: StreamingMarkdownExample },
  { id: 'messages', title: 'What is said in a chat', Section: MessageExamples },
  { id: 'work', title: 'What agents do', Section: WorkStepExamples },
  { id: 'transcript', title: 'A long chat', Section: TranscriptExamples },
  { id: 'turns', title: 'What turns bring, and how they end', Section: TurnCardExamples },
]
