// Suggests the commands that match the text after "/".
import { View } from 'react-native'
import { t } from '@/i18n'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { SuggestionPopover, SuggestionRow } from '../surface/SuggestionPopover'
import type { SlashCommand } from './slashCommands'

/**
 * The caller does the filtering and tracks the highlight; the popover holds no state of its own.
 */
interface SlashCommandPopoverProps {
  /**
   * Text after the slash. It affects nothing but the title: "re" gives "/re", and an empty query
   * gives the general title.
   */
  query: string
  /** Already filtered by the query. */
  commands: readonly SlashCommand[]
  /**
   * Compared with the rows by id, so a copy of the command works too. If it is undefined, no row
   * is highlighted.
   */
  highlighted?: SlashCommand
  onSelect: (command: SlashCommand) => void
  onClose: () => void
  testID?: string
}

/**
 * With no commands the popover stays open and says that nothing matches, so a caller that wants it
 * hidden must not render it.
 */
export function SlashCommandPopover({
  query,
  commands,
  highlighted,
  onSelect,
  onClose,
  testID = 'slash-command-popover',
}: SlashCommandPopoverProps) {
  // Marks the agent's commands. Rows of built-in commands get `false` instead of this text.
  const tag = t({ en: 'CLI', zh: '扩展' })
  return (
    <SuggestionPopover
      icon="terminal"
      title={query ? `/${query}` : t('Slash commands')}
      closeLabel={t('Close')}
      onClose={onClose}
      maxHeight={220}
      testID={testID}
    >
      {commands.length === 0 && (
        <View style={{ alignItems: 'center', padding: space.xl }}>
          <AppText tone="muted">{t('No matching commands')}</AppText>
        </View>
      )}
      <LazyRows>
        {commands.map(command => (
          <SuggestionRow
            key={command.id}
            highlighted={command.id === highlighted?.id}
            accessibilityLabel={`/${command.name} ${command.description}`}
            testID={`slash-command-${command.name}`}
            icon={<AppText tone="muted">/</AppText>}
            title={`/${command.name}`}
            argumentHint={command.argumentHint}
            subtitle={command.description}
            tag={command.source === 'provider' && tag}
            onPress={() => onSelect(command)}
          />
        ))}
      </LazyRows>
    </SuggestionPopover>
  )
}
