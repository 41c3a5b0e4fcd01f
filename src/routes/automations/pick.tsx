export { PickScreen as default } from '@/features/automations/form/PickScreen'
