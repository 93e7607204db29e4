import { Tab as BaseTab } from 'vant'
import 'vant/es/tab/style/index'

/** One page of the tabs. */
export const Tab = Object.assign({}, BaseTab, { name: 'vrk-tab' }) as typeof BaseTab
