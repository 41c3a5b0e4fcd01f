// The plugin that agents suggest in sample chats.
export const sampleCalendarPlugin = {
  pluginId: 'calendar',
  sourceKind: 'tarn-app',
  displayName: 'Calendar',
  developerName: 'Tarn',
  shortDescription: 'Reads and writes your appointments',
  iconUrl: null,
  requiresAuth: true,
  signIn: 'managed',
  toolkitSlug: 'calendar',
}
