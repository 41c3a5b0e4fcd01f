// The methods of all areas, in the order in which they are searched. Each area has one module in its own file. The
// adapter's own methods are in `adapter/coreMethods`.
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { accountModule } from './accountMethods'
import { automationsModule } from './automationMethods'
import { chatStopModule } from './chatStopMethods'
import { chatToolsModule } from './chatToolMethods'
import { previewsModule } from './fileAndServerPreviewMethods'
import { filesModule } from './fileMethods'
import { gitModule } from './gitMethods'
import { libraryModule } from './libraryMethods'
import { mediaModule } from './mediaFileMethods'
import { pluginsModule } from './pluginMethods'
import { reportsModule } from './problemReportMethods'
import { projectHubsModule } from './projectHubMethods'
import { remoteModule } from './remoteControlMethods'
import { spaceModule } from './spacePageMethods'
import { tarnbotFilesModule } from './tarnbotFileMethods'
import { tarnbotModule } from './tarnbotMethods'
import { tarnbotRoomsModule } from './tarnbotRoomMethods'
import { textFileModule } from './textFileMethods'

export const FEATURE_MODULES = [
  tarnbotModule,
  tarnbotFilesModule,
  tarnbotRoomsModule,
  projectHubsModule,
  pluginsModule,
  filesModule,
  gitModule,
  textFileModule,
  mediaModule,
  libraryModule,
  previewsModule,
  accountModule,
  remoteModule,
  reportsModule,
  chatToolsModule,
  automationsModule,
  spaceModule,
  chatStopModule,
] as const satisfies readonly FeatureModule[]
