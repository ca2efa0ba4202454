/** The parts of Chart.js that the charts of `charts.ts` need. */
import {
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  DoughnutController,
  Filler,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
} from 'chart.js'

Chart.register(ArcElement, BarController, BarElement, CategoryScale, DoughnutController, Filler)
Chart.register(LinearScale, LineController, LineElement, PointElement, Tooltip)

export { Chart }
