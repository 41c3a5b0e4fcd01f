export { ScheduledTasksScreen as default } from '@/features/automations/list/ScheduledTasksScreen'
