export { EditTaskScreen as default } from '@/features/automations/form/EditTaskScreen'
