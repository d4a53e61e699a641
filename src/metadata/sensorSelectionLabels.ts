// The Chinese names of the settings that choose a sensor, by the names that the firmware's documentation uses.
export const SENSOR_SELECTION_LABELS: ReadonlyMap<string, string> = new Map([
  ["FirstBaro", "气压计 1"],
  ["2ndBaro", "气压计 2"],
  ["3rdBaro", "气压计 3"],
  ["FirstGPS", "GPS 1"],
  ["SecondGPS", "GPS 2"],
  ["Use primary", "使用首选 GPS"],
  ["UseBest", "自动选优"],
  ["Blend", "融合"],
  ["Use primary if 3D fix or better", "首选具备 3D 定位时优先"],
  ["FirstSensor", "空速计 1"],
  ["2ndSensor", "空速计 2"],
  ["2nd Sensor", "空速计 2"],
  ["3rd Sensor", "空速计 3"],
  ["4th Sensor", "空速计 4"],
  ["5th Sensor", "空速计 5"],
  ["6th Sensor", "空速计 6"],
])
