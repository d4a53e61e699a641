-- Corvane Configurator sample: the brightness of the notification LEDs on a switch.
-- Written for Corvane Configurator. It is not a file of ArduPilot.
-- Set a channel's RCx_OPTION to 300: low is off, middle is dim, high is bright.
-- Try it on the ground before you fly with it.

local FIRST_RUN_DELAY_MS = 5000
local LOOP_INTERVAL_MS = 1000
local SEVERITY_ERROR, SEVERITY_INFO = 3, 6

local last_position = nil

local function update()
  -- Settings: the switch's function, and the NTF_LED_BRIGHT value for each of its positions.
  local aux_function = 300
  local levels = {
    [0] = { brightness = 0, name = "off" },
    [1] = { brightness = 1, name = "dim" },
    [2] = { brightness = 3, name = "bright" },
  }

  -- There is no position until the switch has been heard once.
  local position = rc:get_aux_cached(aux_function)
  local level = levels[position]
  if level and position ~= last_position then
    last_position = position
    if param:set("NTF_LED_BRIGHT", level.brightness) then
      gcs:send_text(SEVERITY_INFO, "LEDs: " .. level.name)
    else
      gcs:send_text(SEVERITY_ERROR, "LEDs: cannot set NTF_LED_BRIGHT")
    end
  end
  return update, LOOP_INTERVAL_MS
end

return update, FIRST_RUN_DELAY_MS
