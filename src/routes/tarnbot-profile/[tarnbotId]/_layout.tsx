export { unstable_settings } from '@/features/shell/stack/indexAnchor'
export { TarnbotProfileLayout as default } from '@/features/tarnbots/profile/TarnbotProfileLayout'
