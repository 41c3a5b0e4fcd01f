// Apps of an installed plugin that the user hasn't signed in to yet.
import { useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Section } from '@/ui/choices/Section'
import { tell } from '@/ui/dialogs/dialogQueue'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import type { AppAwaitingSignIn } from '../appsStore'
import { failureText } from '../appWording'
import { useApps, useAppsStore } from '../useApps'

/** `pluginId` is the `id` of the plugin's `AppItem`. */
export function AppsAwaitingSignIn({ pluginId }: { pluginId: string }) {
  const t = useT()
  const store = useAppsStore()
  const { appsAwaitingSignIn, items } = useApps()
  // Compared by name, because the awaiting entries are matched to separate list items of kind
  // "app". An app that has since been connected is dropped here even if the plugin's entry still
  // names it.
  const isConnected = ({ name }: AppAwaitingSignIn) =>
    items.some(item => item.kind === 'app' && item.name === name && item.state === 'connected')
  // A plugin without an entry counts as having nothing to sign in to, and the whole section
  // disappears, title included.
  const disconnectedApps = (appsAwaitingSignIn.get(pluginId) ?? []).filter(app => !isConnected(app))
  if (disconnectedApps.length === 0) return null
  // The promise isn't returned to the row, so a failure has to be caught here. Rows of apps
  // without a `url` can't be pressed and never get this far.
  const signIn = (app: AppAwaitingSignIn) => {
    store.signInTo(app).catch(failure => tell(t('Could not open link'), failureText(failure)))
  }
  return (
    <Section title={t('Still needs a sign-in')}>
      <ChoiceCard>
        {disconnectedApps.map(app => (
          <SettingsRow key={app.name} label={app.name} onPress={app.url ? () => signIn(app) : undefined} />
        ))}
      </ChoiceCard>
    </Section>
  )
}
