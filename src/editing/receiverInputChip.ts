// Says whether what the transmitter does is seen on the screen.
import { chip, type Markup } from "../ui/kit"

export const receiverInputChip = (isLive: boolean): Markup =>
  isLive ? chip("遥控输入实时更新", "accent") : chip("等待遥控输入 / 数据过期")
