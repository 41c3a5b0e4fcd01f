// Offers the commands that fit what is typed after "/".
import { View } from 'react-native'
import { t } from '@/i18n'
import { Rows } from '@/ui/lists/Rows'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { TypingPopover, TypingRow } from '../surface/TypingPopover'
import { filterSlashCommands, type SlashCommand } from './slashCommands'

interface SlashCommandPopoverProps {
  open: boolean
  query: string
  commands: readonly SlashCommand[]
  onSelect: (command: SlashCommand) => void
  onClose: () => void
  testID?: string
}

export function SlashCommandPopover({
  open,
  query,
  commands,
  onSelect,
  onClose,
  testID = 'slash-command-popover',
}: SlashCommandPopoverProps) {
  const tag = t({ en: 'CLI', zh: '扩展' })
  if (!open) return null
  const found = filterSlashCommands(commands, query)
  return (
    <TypingPopover
      icon="terminal"
      title={query ? `/${query}` : t('Slash commands')}
      closeLabel={t('Close')}
      onClose={onClose}
      maxHeight={220}
      testID={testID}
    >
      {found.length === 0 && (
        <View style={{ alignItems: 'center', padding: space.xl }}>
          <AppText tone="muted">{t('No matching commands')}</AppText>
        </View>
      )}
      <Rows>
        {found.map(command => (
          <TypingRow
            key={command.id}
            label={`/${command.name} ${command.description}`}
            testID={`slash-command-${command.name}`}
            mark={<AppText tone="muted">/</AppText>}
            title={`/${command.name}`}
            hint={command.argumentHint}
            subtitle={command.description}
            tag={command.source === 'provider' && tag}
            onPress={() => onSelect(command)}
          />
        ))}
      </Rows>
    </TypingPopover>
  )
}
