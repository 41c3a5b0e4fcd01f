export { unstable_settings } from '@/features/shell/stack/homeFirst'
export { TarnbotProfileLayout as default } from '@/features/tarnbots/profile/TarnbotProfileLayout'
