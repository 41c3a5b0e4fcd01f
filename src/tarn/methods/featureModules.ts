// The methods of all areas, in the order in which they are searched. Each area has one module in its own file. The
// adapter's own methods are in `adapter/coreMethods`.
import type { FeatureModule } from '../adapter/featureModule'
import { accountModule } from './account'
import { automationsModule } from './automations'
import { chatStopModule } from './chatStop'
import { chatToolsModule } from './chatTools'
import { filesModule } from './files'
import { gitModule } from './git'
import { libraryModule } from './library'
import { mediaModule } from './media'
import { pluginsModule } from './plugins'
import { previewsModule } from './previews'
import { projectHubsModule } from './projectHubs'
import { remoteModule } from './remote'
import { reportsModule } from './reports'
import { spaceModule } from './space'
import { tarnbotFilesModule } from './tarnbotFiles'
import { tarnbotRoomsModule } from './tarnbotRooms'
import { tarnbotModule } from './tarnbots'
import { textFileModule } from './textFile'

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
