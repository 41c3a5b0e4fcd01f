export { TodosScreen as default } from '@/features/todos/TodosScreen'
